/*
 * Checks, on started hosts that keep their files in a folder, that a receiver is accepted only
 * with the identity that inspection gave for it, that notices go to the log only while a receiver
 * is chosen, and that the choice is found again by a second host in the same folder.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { HostValue } from '../../app/platform/platform.ts';
import { start } from '../test-scene.testing.ts';

/**
 * A folder handed over from an earlier host lets the new one find the files left there, which is
 * how the test plays a restart.
 */
function startPhone(folder?: string) {
  const { host, platform } = start(folder ? { folder } : {});
  const ask = (method: string, argument?: HostValue) =>
    platform.channels.invoke('zelvora/platform', method, argument);
  return { host, ask };
}

test('only the verified application of the choice hears of opened products, also after a restart', async () => {
  const { host, ask } = startPhone();
  const name = 'org.example.receiver';
  const found = await ask('inspectProductTarget', { package: name });
  expect(await ask('inspectProductTarget', { package: 'org.example.missing' })).toBeNull();
  // No receiver is chosen yet, so product 4 must leave no line behind.
  await ask('notifyProductOpened', { productId: 4 });
  expect(await ask('setProductTarget', { package: name, identity: 'forged' })).toBe(false);
  expect([await ask('setProductTarget', found), await ask('productEventTarget')]).toEqual([true, name]);

  const next = startPhone(host.folder.path);
  await next.ask('notifyProductOpened', { productId: 5 });
  expect([await next.ask('setProductTarget'), await next.ask('productEventTarget')]).toEqual([true, null]);
  // The choice has just been taken back, so of products 4, 5 and 6 only 5 may stand in the log.
  await next.ask('notifyProductOpened', { productId: 6 });
  const notices = readFileSync(join(host.folder.path, 'product-notices.log'), 'utf8');
  expect(notices).toBe(
    `${JSON.stringify({ receiver: name, id: 5, url: 'https://app.zelvora.example/product/id/5/' })}\n`,
  );
});
