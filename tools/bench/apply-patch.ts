/*
 * Builds a small page, serves it from a real host and times two functions of that page in
 * Chromium: a plain copy, and the making of a new package out of an old one and a patch. Both get
 * the same job, whose input files are written once into the host's updates folder. The rounds
 * yield time ratios, late frames from a browser trace and the growth of the renderers' memory.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright-core';
import { build } from 'vite';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { ApplyJob } from '../../app/features/updates/delta-job.ts';
import { Host } from '../../host/host.ts';
import { HostServer } from '../../host/host-server.ts';
import { builtPage } from '../../host/page-files.ts';
import { appPackage, packagePatch, sha256 } from '../../sample-shop/media/app-package.ts';
import { findChromium } from '../chromium.ts';
import { lateFrames } from './_late-frames.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const bytes = 60_000_000;
/**
 * An odd number, so that the median is a measured value: of 1.9, 1.5 and 1.7 it takes index 1 of
 * the sorted three, 1.7.
 */
const rounds = 3;
/** In milliseconds: what a shopper who looks around meanwhile does not notice. */
const longestFrame = 25;

type Work = (job: ApplyJob) => Promise<number>;

/** A package of 60 MB made out of the one before and a patch, in turns with a plain copy through the same port. */
async function run(): Promise<readonly Figure[]> {
  const scratch = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  await using started = new AsyncDisposableStack();
  // Cleanups run in reverse order, also after an error: browser, server and host close first, and
  // the folder they use goes last.
  started.defer(() => rmSync(scratch, { recursive: true, force: true }));
  const outDir = join(scratch, 'page');
  await build({
    root: join(import.meta.dirname, 'pages/apply-patch'),
    configFile: false,
    base: './',
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true, target: 'chrome111' },
  });
  const host = new Host({ folder: join(scratch, 'data') });
  started.defer(() => host.close());
  // The server is declared on the next line, so the page gets a function that looks it up later;
  // calling it before that would throw.
  const page = builtPage(() => server, outDir);
  const server: HostServer = new HostServer(host, page.handler, async () => '');
  started.defer(() => server.close());
  await server.listen(0);

  const base = appPackage(1, bytes);
  const target = appPackage(2, bytes);
  const patch = packagePatch({ version: 1, bytes: base }, { version: 2, bytes: target });
  const path = (name: string) => join(host.folder.updates, name);
  writeFileSync(path('base'), base);
  writeFileSync(path('patch'), patch);
  // Versions, sizes and hashes must describe the very buffers written above, so a change to either
  // package belongs here too.
  const job: ApplyJob = {
    operation: 'apply',
    basePath: path('base'),
    patchPath: path('patch'),
    outputPath: path('output'),
    package: buildSettings.applicationId,
    fromVersionCode: 1,
    toVersionCode: 2,
    baseSha256: sha256(base),
    targetSha256: sha256(target),
    targetBytes: bytes,
    patchBytes: patch.length,
    patchSha256: sha256(patch),
  };

  const browser = await chromium.launch({ executablePath: findChromium() });
  started.defer(() => browser.close());
  const tab = await browser.newPage();
  await tab.goto(server.address());
  // Asked for once the page is open, because the list of processes is fixed here and a renderer
  // begun later is not counted.
  const memory = await pageMemory(browser);
  const session = await tab.context().newCDPSession(tab);
  // The callback runs inside the page and sees no variables from here, so name and job travel as
  // arguments.
  const measure = (name: 'copy' | 'apply') =>
    tab.evaluate(([name, job]) => (window as unknown as Record<string, Work>)[name]?.(job) ?? 0, [
      name,
      job,
    ] as const);
  const ratios: number[] = [];
  const late: number[] = [];
  const grown: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const copied = await measure('copy');
    await session.send('HeapProfiler.collectGarbage'); // what the copy left behind is not the patch's
    await browser.startTracing(tab, { categories: ['toplevel', 'benchmark'] });
    const before = memory();
    let most = before;
    // A peak between two samples can be missed. As the highest value starts at the one before, the
    // growth cannot be negative.
    const watch = setInterval(() => {
      most = Math.max(most, memory());
    }, 50);
    const applied = await measure('apply');
    clearInterval(watch);
    late.push(lateFrames(await browser.stopTracing(), longestFrame));
    grown.push(most - before);
    if (process.env.BENCH_DETAILS)
      console.log({ copied, applied, late: late.at(-1), megabytes: grown.at(-1) });
    ratios.push(applied / copied);
  }
  const median = (values: readonly number[]) =>
    values.toSorted((a, b) => a - b)[Math.floor(rounds / 2)] ?? Number.NaN;
  return [
    { name: 'apply-patch', value: median(ratios), goal: 2 },
    { name: 'apply-patch late frames', value: median(late), goal: 0 },
    { name: 'apply-patch megabytes', value: Math.max(...grown), goal: 64 },
  ];
}

/** Gives the megabytes that the pages of this browser hold at any moment, their workers included. */
async function pageMemory(browser: Browser): Promise<() => number> {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => `/proc/${id}/status`);
  // The kernel counts in kB, so 250000 becomes 250 megabytes below. A status file without this
  // line gives NaN, and a process that has ended makes the read throw.
  const kilobytes = (path: string) => Number(/RssAnon:\s*(\d+)/.exec(readFileSync(path, 'utf8'))?.[1]);
  return () => pages.reduce((sum, path) => sum + kilobytes(path), 0) / 1000;
}

export default { name: 'apply-patch', run } satisfies Benchmark;
