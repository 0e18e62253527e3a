/*
 * Builds a small page into a scratch folder, starts a file server, a host and its page server, and
 * opens the page in Chromium. In every round the page's own `compare` fetches the same file both
 * ways and gives back two times. The figure is the median of port time divided by direct time, so
 * 1 would mean that the port costs nothing.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { build } from 'vite';
import { Host } from '../../host/host.ts';
import { HostServer } from '../../host/host-server.ts';
import { builtPage } from '../../host/page-files.ts';
import { findChromium } from '../chromium.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const bytes = 64 * 2 ** 20;
const rounds = 9;

type Compare = (address: string, bytes: number) => Promise<{ port: number; direct: number }>;

/** A file from a server on this machine, through the host's port and straight into the page. */
async function run(): Promise<readonly Figure[]> {
  const scratch = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  const outDir = join(scratch, 'page');
  const root = join(import.meta.dirname, 'pages/port-file');
  await build({
    root,
    configFile: false,
    base: './',
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true, target: 'chrome111' },
  });

  const file = Buffer.alloc(bytes, 1);
  // The page comes from another port, thus another origin: without the CORS header the browser
  // would keep the direct answer from it.
  const shop = createServer((_, response) => {
    response.writeHead(200, { 'Access-Control-Allow-Origin': '*', 'Content-Length': bytes }).end(file);
  });
  await new Promise<void>((ready) => shop.listen(0, '127.0.0.1', ready));
  const { port } = shop.address() as AddressInfo;
  const host = new Host({ folder: join(scratch, 'data'), names: { 'zelvora.example': port } });
  // `server` is declared one line further down, so the arrow may only be called after that; sooner
  // it would throw.
  const page = builtPage(() => server, outDir);
  const server: HostServer = new HostServer(host, page.handler, async () => '');
  await server.listen(0);

  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const tab = await browser.newPage();
    await tab.goto(server.address());
    const ratios: number[] = [];
    for (let round = 0; round < rounds; round++) {
      const times = await tab.evaluate(
        ([address, bytes]) => (window as unknown as { compare: Compare }).compare(address, bytes),
        [`http://127.0.0.1:${port}/file`, bytes] as const,
      );
      if (process.env.BENCH_DETAILS) console.log(times);
      ratios.push(times.port / times.direct);
    }
    // Of nine sorted ratios, index 4 has four on either side, so a single slow round hardly moves
    // the figure.
    const median = ratios.sort((a, b) => a - b)[Math.floor(rounds / 2)] ?? Number.NaN;
    return [{ name: 'port-file', value: median, goal: 1.3 }];
  } finally {
    await browser.close();
    await server.close();
    await host.close();
    shop.closeAllConnections();
    shop.close();
    // Last, because the host's data and the built page lie in this folder.
    rmSync(scratch, { recursive: true, force: true });
  }
}

export default { name: 'port-file', run } satisfies Benchmark;
