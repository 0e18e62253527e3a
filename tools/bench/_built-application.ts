import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { type Browser, type BrowserContextOptions, chromium } from 'playwright-core';
import { build, type InlineConfig } from 'vite';
import { Host } from '../../host/host.ts';
import { HostServer } from '../../host/host-server.ts';
import { builtPage } from '../../host/page-files.ts';
import { shopNames } from '../../host/shop-names.ts';
import { type SampleShop, startSampleShop } from '../../sample-shop/server.ts';
import { findChromium } from '../chromium.ts';
import { iconSprite } from '../icon-sprite.ts';
import { MeasuredLine } from './_measured-line.ts';

/** A phone's screen, for pages that are measured. */
export const phoneScreen: BrowserContextOptions = {
  viewport: { width: 360, height: 780 },
  deviceScaleFactor: 2,
};

export interface BuiltPhone {
  readonly address: string;
  readonly host: Host;
}

export interface BuiltApplication extends BuiltPhone, AsyncDisposable {
  readonly shop: SampleShop;
  /** Between all phones and the shop. */
  readonly line: MeasuredLine;
  /** Where the finished application's files lie. */
  readonly folder: string;
  readonly browser: Browser;
  /** The same application on a phone that has never seen the shop. */
  serveNewPhone(): Promise<BuiltPhone>;
  /** Builds a bare page from `pages/` to measure beside the application, and gives its address. */
  serveBare(page: string, config?: InlineConfig): Promise<string>;
}

/**
 * The finished application with a shop of its own, past the welcome, and a browser to open it in. `config` is added
 * to that of its build.
 */
export async function startBuiltApplication(
  config: InlineConfig = {},
  shopOptions: { readonly products?: number } = {},
): Promise<BuiltApplication> {
  const scratch = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  await using started = new AsyncDisposableStack();
  started.defer(() => rmSync(scratch, { recursive: true, force: true }));
  const shop = await startSampleShop({ ...shopOptions, folder: join(scratch, 'shop') });
  started.defer(() => shop.close());
  const line = started.use(await MeasuredLine.open(shop.port));
  let ends: AsyncDisposableStack = started;
  const newPhone = async (): Promise<Host> => {
    const host = new Host({ folder: mkdtempSync(join(scratch, 'phone-')), names: shopNames(line.port) });
    ends.defer(() => host.close());
    await host.stores.preferencesService().set({ key: 'welcomed', value: true });
    return host;
  };
  const host = await newPhone();
  const serveFiles = async (host: Host, outDir: string): Promise<string> => {
    const files = builtPage(() => server, outDir);
    const server: HostServer = new HostServer(host, files.handler, async () => '');
    ends.defer(() => server.close());
    await server.listen(0);
    return server.address();
  };
  const serve = async (outDir: string, config: InlineConfig): Promise<string> => {
    await build({ logLevel: 'error', ...config, build: { outDir, target: 'chrome111' } });
    return serveFiles(host, outDir);
  };
  const serveBare = (page: string, config?: InlineConfig): Promise<string> =>
    serve(join(scratch, page), {
      root: join(import.meta.dirname, 'pages', page),
      configFile: false,
      base: './',
      plugins: [react(), iconSprite()],
      ...config,
    });
  const folder = join(scratch, 'application');
  const address = await serve(folder, { root: join(import.meta.dirname, '../..'), ...config });
  const browser = await chromium.launch({ executablePath: findChromium() });
  started.defer(() => browser.close());
  ends = started.move();
  return {
    shop,
    address,
    folder,
    browser,
    host,
    line,
    serveBare,
    serveNewPhone: async () => {
      const host = await newPhone();
      return { host, address: await serveFiles(host, folder) };
    },
    [Symbol.asyncDispose]: () => ends.disposeAsync(),
  };
}
