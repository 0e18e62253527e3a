/** Every check of the project, one after another; the last line counts them. */
import { spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import type { JsonTestResults } from 'vitest/node';
import { findChromium } from './chromium.ts';

interface Outcome {
  readonly passed: number;
  readonly failed: number;
}

const scratch = mkdtempSync(join(tmpdir(), 'zelvora-test-'));
/** Flaky tests: they passed, but not at once. */
const flaky: string[] = [];

/** Runs a program to its end and shows what it said when it failed, or always when asked. */
function run(
  name: string,
  command: string,
  args: readonly string[],
  loud = false,
  env: NodeJS.ProcessEnv = {},
): Promise<boolean> {
  const began = performance.now();
  return new Promise((resolve) => {
    const child = spawn(command, args, { stdio: loud ? 'inherit' : 'pipe', env: { ...process.env, ...env } });
    let output = '';
    child.stdout?.on('data', (chunk) => (output += chunk));
    child.stderr?.on('data', (chunk) => (output += chunk));
    child.on('error', (error) => (output += error.message));
    child.on('close', (code) => {
      const seconds = ((performance.now() - began) / 1000).toFixed(1);
      if (code !== 0 && output) console.log(output.trimEnd());
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${seconds} s)`);
      resolve(code === 0);
    });
  });
}

/**
 * What taps, waits and measures in a started application is taken once more when it fails: a machine that stalls in the
 * middle of a touch ends it, too. The output tells what needed it.
 */
async function runStarted(name: string, script: string, env?: NodeJS.ProcessEnv): Promise<boolean> {
  const start = (title: string) => run(title, 'node', [script], false, env);
  return (await start(name)) || start(`${name}, once more`);
}

/** The browser for view tests: Debian's package when we may install it, else the test library's own download. */
function provideChromium(): void {
  if (findChromium()) return;
  console.log('Installing Chromium (only the first time)…');
  if (process.getuid?.() === 0 && spawnSync('which', ['apt-get']).status === 0) {
    spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit' });
    spawnSync('apt-get', ['install', '-y', '-qq', 'chromium'], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  }
  if (!findChromium()) spawnSync('playwright-core', ['install', 'chromium'], { stdio: 'inherit' });
}

async function vitest(
  name: string,
  args: readonly string[],
  env?: NodeJS.ProcessEnv,
  isRepeated = false,
): Promise<Outcome> {
  const report = join(scratch, `${name}.json`);
  const ended = await run(
    `tests of the ${name}`,
    'vitest',
    [
      ...args,
      '--retry=2', // for a machine that stalls in the middle of a touch; the last lines name who needed it
      '--reporter=default',
      '--reporter=json',
      `--outputFile.json=${report}`,
    ],
    true,
    env,
  );
  try {
    const results: JsonTestResults = JSON.parse(readFileSync(report, 'utf8'));
    const failed = results.numFailedTests;
    flaky.push(...flakyTests(results).map((test) => `${name}: ${test}`));
    // No test has failed, but a browser that died has taken the others along.
    if (!ended && failed === 0 && !isRepeated) return vitest(name, args, env, true);
    return { passed: results.numPassedTests, failed: ended || failed > 0 ? failed : 1 };
  } catch {
    return { passed: 0, failed: 1 }; // no report: the run itself broke, and said why above
  }
}

/** Each with the reason why it had failed at first. */
function flakyTests({ testResults }: JsonTestResults): string[] {
  return testResults.flatMap(({ name: file, assertionResults }) =>
    assertionResults.flatMap(({ fullName, status, failureMessages }) => {
      const [reason] = failureMessages?.[0]?.split('\n') ?? [];
      return status === 'passed' && reason ? [`${relative('.', file)}: ${fullName} (${reason})`] : [];
    }),
  );
}

const strangeShop = { SAMPLE_SHOP: 'stranger' };
/** The logic tests that talk to the shop, but for those that need its revisions or leave it only one form. */
const atShop = [
  'related',
  'sample-shop/http/stranger.ts',
  '--run',
  '--project=logic',
  '--exclude={host,sample-shop,tools}/**',
  '--exclude=app/data/replica/**',
  '--exclude=app/features/{administration,content-demand,updates}/**',
];

provideChromium();
const checks = await Promise.all([
  run('types', 'tsc', ['-p', '.']),
  run('types on old phones', 'tsc', ['-p', 'app']),
  run('styles and interfaces on old phones', 'node', ['tools/check-old-phones.ts']),
  run('lint and format', 'biome', ['ci', '--error-on-warnings', '.']),
  run('styles', 'stylelint', ['app/**/*.css', '--allow-empty-input']),
  run('class names', 'node', ['tools/check-class-names.ts']),
  run('imports', 'node', ['tools/check-imports.ts']),
  run('build', 'node', ['tools/build.ts']),
]);
// One after the other: views are touched in real time, which a crowded machine would stretch.
const tests = [
  await vitest('logic', ['run', '--project=logic']),
  await vitest('logic, at a strange shop', atShop, strangeShop),
  await vitest('views', ['run', '--project=views']),
];
checks.push(
  await run('walks through the application', 'node', [
    'tools/screens.ts',
    join(scratch, 'screens'),
    '--quick',
  ]),
);
checks.push(await runStarted('links from outside', 'tools/links.ts'));
checks.push(
  await runStarted('a phone and a shop of somebody else', 'tools/check-strange-phone.ts', strangeShop),
);
for (const meeting of ['pass-cart', 'pass-product', 'pass-catalog', 'pair-applications'])
  checks.push(await runStarted(`between phones: ${meeting}`, `tools/phones/${meeting}.ts`));
checks.push(await runStarted('start', 'tools/check-start.ts'));
checks.push(await runStarted('a busy shop', 'tools/check-traffic.ts'));
checks.push(await runStarted('a crowd at the door', 'tools/check-crowd.ts'));
rmSync(scratch, { recursive: true, force: true });

for (const test of flaky) console.log(`Passed only when tried again: ${test}`);
const passed = tests.reduce((sum, run) => sum + run.passed, checks.filter(Boolean).length);
const failed = tests.reduce((sum, run) => sum + run.failed, checks.filter((ok) => !ok).length);
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed === 0 ? 0 : 1;
