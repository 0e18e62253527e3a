import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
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
const rounds = 3;

type Work = (job: ApplyJob) => Promise<number>;

/** A package of 60 MB made out of the one before and a patch, in turns with a plain copy through the same port. */
async function run(): Promise<readonly Figure[]> {
  const scratch = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
  await using started = new AsyncDisposableStack();
  started.defer(() => rmSync(scratch, { recursive: true, force: true }));
  const outDir = join(scratch, 'page');
  await build({
    root: join(import.meta.dirname, 'pages/apply-patch'),
    configFile: false,
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true, target: 'chrome111' },
  });
  const host = new Host({ folder: join(scratch, 'data') });
  started.defer(() => host.close());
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
  const measure = (name: 'copy' | 'apply') =>
    tab.evaluate(([name, job]) => (window as unknown as Record<string, Work>)[name]?.(job) ?? 0, [
      name,
      job,
    ] as const);
  const ratios: number[] = [];
  const late: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const copied = await measure('copy');
    await browser.startTracing(tab, { categories: ['toplevel', 'benchmark'] });
    const applied = await measure('apply');
    late.push(lateFrames(await browser.stopTracing()));
    if (process.env.BENCH_DETAILS) console.log({ copied, applied, late: late.at(-1) });
    ratios.push(applied / copied);
  }
  const median = (values: readonly number[]) =>
    values.toSorted((a, b) => a - b)[Math.floor(rounds / 2)] ?? Number.NaN;
  return [
    { name: 'apply-patch', value: median(ratios), goal: 2 },
    { name: 'apply-patch late frames', value: median(late), goal: 0 },
  ];
}

export default { name: 'apply-patch', run } satisfies Benchmark;
