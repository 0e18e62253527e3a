import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { build } from 'vite';
import { Host } from '../../host/host.ts';
import { HostServer } from '../../host/host-server.ts';
import { builtPage } from '../../host/page-files.ts';
import { shopNames } from '../../host/shop-names.ts';
import { startSampleShop } from '../../sample-shop/server.ts';
import { findChromium } from '../chromium.ts';

export interface BuiltApplication extends AsyncDisposable {
  readonly address: string;
  readonly browser: Browser;
}

/** The finished application with a shop of its own, past the welcome, and a browser to open it in. */
export async function startBuiltApplication(): Promise<BuiltApplication> {
  const scratch = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  await using started = new AsyncDisposableStack();
  started.defer(() => rmSync(scratch, { recursive: true, force: true }));
  const shop = await startSampleShop({ folder: join(scratch, 'shop') });
  started.defer(() => shop.close());
  const host = new Host({ folder: join(scratch, 'data'), names: shopNames(shop.port) });
  started.defer(() => host.close());
  await host.stores.preferencesService().set({ key: 'welcomed', value: true });
  const outDir = join(scratch, 'application');
  const root = join(import.meta.dirname, '../..');
  await build({ root, logLevel: 'warn', build: { outDir, target: 'chrome111' } });
  const files = builtPage(() => server, outDir);
  const server: HostServer = new HostServer(host, files.handler, async () => '');
  started.defer(() => server.close());
  const address = `http://127.0.0.1:${await server.listen(0)}/`;
  const browser = await chromium.launch({ executablePath: findChromium() });
  started.defer(() => browser.close());
  const ends = started.move();
  return { address, browser, [Symbol.asyncDispose]: () => ends.disposeAsync() };
}
