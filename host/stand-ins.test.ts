/*
 * Drives a started host from both of its ends: the application's side calls methods over the
 * channels, and the developer's side gives commands or sets the phone's state directly. The tests
 * then compare answers, error codes, files on disk and recorded device actions. Each test starts
 * its own host, so nothing carries over between them; only the restart test hands a folder on to a
 * second one.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { answerCommand } from './commands.ts';
import { start } from './test-scene.testing.ts';
import { answerUpdate, updateSwitches } from './update-commands.ts';

/**
 * Given the folder of an earlier phone, this one starts with what that phone left there, which is
 * how a restart is played.
 */
function startPhone(folder?: string) {
  const started = start(folder ? { folder } : {});
  const { channels } = started.platform;
  const ask = (method: string, argument?: Parameters<typeof channels.invoke>[2]) =>
    channels.invoke('zelvora/platform', method, argument);
  return { ...started, ask };
}

test('a share card is saved under its own name only, once, and only with permission', async () => {
  const { host, ask } = startPhone();
  const save = (name: string) => ask('saveGalleryCard', { name, bytes: new Uint8Array([1, 2]) });
  expect(await save('zelvora-5-1700000000000000.png')).toBe('Pictures');
  // A second save under a taken name fails instead of overwriting, whereas a name of the wrong
  // form below gets null.
  await expect(save('zelvora-5-1700000000000000.png')).rejects.toMatchObject({ code: 'error' });
  for (const name of ['../zelvora-5-1.png', 'zelvora-5-1.png/../../a', 'other.png', '']) {
    expect(await save(name)).toBeNull();
  }
  host.phone.picturesAllowed = false;
  await expect(save('zelvora-6-1.png')).rejects.toMatchObject({ code: 'gallery_card_permission' });
  expect(readdirSync(host.folder.pictures)).toEqual(['zelvora-5-1700000000000000.png']);
});

test('the steps of a sign-in keep their count over a restart', async () => {
  const first = startPhone();
  const step = { event: 'begin_request', request_id: 'a' };
  expect(await first.ask('recordNativeOtpWitness', step)).toBe(1);
  expect(await first.ask('recordNativeOtpAutofill', step)).toBeNull();
  const next = startPhone(first.host.folder.path);
  // The autofill step answered null but was counted as the second, so this one is the third.
  expect(await next.ask('recordNativeOtpWitness', step)).toBe(3);
  // Three lines, each with its line break, split into four parts, the last one empty.
  expect(readFileSync(join(next.host.folder.path, 'otp-witnesses.log'), 'utf8').split('\n').length).toBe(4);
});

test('the developer sends what a phone would send', async () => {
  const { host, platform, ask } = startPhone();
  const command = (...words: string[]) => answerCommand(host, words);
  // Nobody listens yet: the application will be opened with this link.
  await command('link', 'https://zelvora.example/a');
  expect([await ask('initialLink'), await ask('initialLink')]).toEqual(['https://zelvora.example/a', null]);

  const heard: unknown[] = [];
  for (const channel of ['zelvora/links', 'zelvora/otp']) {
    platform.channels.listen(channel, (event) => heard.push(event));
  }
  await ask('initialLink');
  await command('link', 'https://zelvora.example/b');
  await command('sms', '123456');
  expect(heard).toEqual(['https://zelvora.example/b', '123456']);

  await command('scan', 'https://zelvora.example/product/5/');
  const scan = () => platform.channels.invoke('zelvora/product-qr', 'scan');
  expect(await scan()).toEqual({ state: 'found', url: 'https://zelvora.example/product/5/' });
  // A scan uses up the code that was laid ready, so the next finds nothing.
  expect(await scan()).toEqual({ state: 'unavailable' });

  await command('set', 'text-scale', '1.5');
  await command('state', 'paused');
  // 14 times the scale of 1.5 is 21.
  expect(platform.device.settings.scaleText(14)).toBe(21);
  expect(platform.device.state).toBe('paused');
  await expect(command('state', 'asleep')).rejects.toThrow('States are');
});

test('only finished downloads are opened, and never a package', async () => {
  const { host, platform } = startPhone();
  const folder = `${platform.files.directories.support}/downloads/a`;
  const open = (path: string, mimeType = '') =>
    platform.channels.invoke('ir.zelvora.app/files', 'openDownload', { path, mimeType });
  expect([await open(`${folder}/a b.pdf`), await open(`${folder}/run.exe`)]).toEqual([true, true]);
  // The document itself is opened, with its space encoded, but for the .exe only the folder around
  // it.
  expect(host.device.actions).toEqual([
    { kind: 'open', url: `file://${folder}/a%20b.pdf` },
    { kind: 'open', url: `file://${folder}` },
  ]);
  // The second path climbs from "a" over "downloads" and the support folder to a neighbour of the
  // latter. The last two show that either the ending, in capitals too, or the type alone is enough
  // for a refusal.
  for (const refused of [
    open('/etc/passwd'),
    open(`${folder}/../../../databases/catalog.db`),
    open(`${folder}/new.APK`),
    open(`${folder}/new.bin`, 'application/vnd.android.package-archive'),
  ]) {
    await expect(refused).rejects.toMatchObject({ code: 'refused' });
  }
});

test('a market that is missing says so; a silent one is let go when nobody waits any more', async () => {
  const { platform, host } = start();
  const ask = (method: string, request_id = 'a') =>
    platform.channels.invoke('zelvora/platform', method, { market: 'bazaar', request_id });
  expect(await ask('checkMarketplaceUpdate')).toMatchObject({ state: 'store_missing' });
  host.phone.markets = ['bazaar'];
  host.phone.marketAnswers.bazaar = 'silence';
  // Not awaited here, since a silent market gives no answer: the cancel below, with the same
  // request id "b", is what ends it.
  const check = ask('checkMarketplaceUpdate', 'b');
  const outcome = check.catch((error: Error) => error.name);
  await ask('cancelMarketplaceUpdate', 'b');
  expect(await outcome).toBe('HostError');
  host.phone.marketAnswers.bazaar = 'downloaded';
  expect(await ask('checkMarketplaceUpdate')).toMatchObject({ state: 'downloaded' });
  expect(await ask('installMarketplaceUpdate')).toMatchObject({ state: 'handoff' });
});

test('the switches of the page for updates are orders that the host knows', async () => {
  const { host } = start();
  // One after another, because all orders change the same host's conditions.
  for (const { order } of updateSwitches(host.updates)) await answerUpdate(host.updates, order.split(' '));
  expect(host.updates.conditions).toMatchObject({ metered: true, installAllowed: false, freeBytes: 2 ** 20 });
  // The list follows the present state: now that metered is on, its switch offers the way back.
  expect(updateSwitches(host.updates).map(({ order }) => order)).toContain('metered off');
});
