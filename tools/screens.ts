/**
 * `npm run screens -- FOLDER` walks through the started application and writes a picture of every screen:
 * on a phone in light and dark, on a tablet, and with large text. It fails where something jumps, and on the phone
 * also where something stands in the way of who can't see or touch. With `--quick` it walks once, on the phone, through
 * the build that is there: one of the project's checks. `--only NAME` takes one look, such as "tablet", or one walk.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright-core';
import { startApplication } from '../host/application.ts';
import { findChromium } from './chromium.ts';
import { barriersOf } from './walk/barriers.ts';
import { watchJumps } from './walk/jumps.ts';
import { type Sight, waitForSight } from './walk/sights.ts';
import { Walker } from './walk/walker.ts';
import { walks } from './walk/walks.ts';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { quick: { type: 'boolean', default: false }, only: { type: 'string' } },
});
const folder = positionals[0] ?? 'screens';

const phone = { width: 360, height: 780 };
const everyLook = [
  { name: 'phone', size: phone, dark: false, text: 1 },
  { name: 'phone-dark', size: phone, dark: true, text: 1 },
  { name: 'phone-large-text', size: phone, dark: false, text: 1.6 },
  { name: 'tablet', size: { width: 820, height: 1180 }, dark: false, text: 1 },
];
const everyWalk = Object.keys(walks) as (keyof typeof walks)[];
const { quick, only } = values;
const onlyLooks = everyLook.filter(({ name }) => name === only);
const onlyWalks = everyWalk.filter((name) => name === only);
if (only !== undefined && onlyLooks.length + onlyWalks.length === 0) {
  const known = [...everyLook.map(({ name }) => name), ...everyWalk].join(', ');
  console.error(`There is no ${only}. What can be looked at alone: ${known}`);
  process.exit(1);
}
const looks = quick ? everyLook.slice(0, 1) : onlyLooks.length > 0 ? onlyLooks : everyLook;
const walked = onlyWalks.length > 0 ? onlyWalks : everyWalk;

// The finished build, so that sources that change meanwhile do not reload the page under the walk.
if (!quick && spawnSync('node', ['tools/build.ts'], { stdio: 'inherit' }).status !== 0) {
  process.exit(1);
}
const browser = await chromium.launch({ executablePath: findChromium() });
let failed = false;
for (const look of looks) {
  const began = performance.now();
  const ended = await Promise.all(walked.map((name) => go(look, name)));
  const screens = ended.reduce((sum, { count }) => sum + count, 0);
  const failures = ended.flatMap(({ failures }) => failures);
  failed ||= failures.length > 0;
  const seconds = Math.round((performance.now() - began) / 1000);
  console.log(
    [`${look.name}: ${screens} screens in ${join(folder, look.name)} (${seconds} s)`, ...failures].join(
      '\n  ',
    ),
  );
}
await browser.close();
process.exit(failed ? 1 : 0);

/** One walk on a phone of its own. */
async function go(look: (typeof looks)[number], name: keyof typeof walks) {
  const data = mkdtempSync(join(tmpdir(), 'zelvora-screens-'));
  const application = await startApplication({ port: 0, folder: data, built: true });
  await application.host.device.change({ dark: look.dark, textSizes: [[1, look.text]] });
  const context = await browser.newContext({
    viewport: look.size,
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'fa-IR',
    colorScheme: look.dark ? 'dark' : 'light',
  });
  const failures: string[] = [];
  const fail = (message: string) => failures.push(`${name}: ${message}`);
  let last = 'the start';
  let walker: Walker | undefined;
  await watchJumps(context, (jump) => {
    if (walker?.reasonToMove === undefined) fail(`after ${last}: ${jump}`);
  });
  const page = await context.newPage();
  page.on('pageerror', (error) => fail(String(error)));
  page.on('console', (message) => {
    if (message.type() === 'error') fail(message.text());
  });
  const target = join(folder, look.name);
  mkdirSync(target, { recursive: true });
  let count = 0;
  try {
    await page.goto(application.address());
    const shoot = async (screen: Sight) => {
      await waitForSight(page, screen);
      count++;
      last = screen;
      const file = `${name}-${String(count).padStart(2, '0')}-${screen}.png`;
      await page.screenshot({ path: join(target, file) });
      // The other looks hold the same.
      if (look.name !== 'phone') return;
      for (const barrier of await barriersOf(page)) fail(`${screen}: ${barrier}`);
    };
    walker = new Walker(page, application.host, shoot, application.shopAddress);
    await walks[name](walker);
  } catch (error) {
    fail(error instanceof Error ? error.message : String(error));
    await page.screenshot({ path: join(target, `${name}-failed.png`) });
  }
  if (walker && walker.story.length > 0)
    writeFileSync(join(target, `${name}.txt`), `${walker.story.join('\n')}\n`);
  // A browser that can't let go of a window ends with the whole run.
  await Promise.race([context.close(), setTimeout(10_000)]);
  await application.close();
  rmSync(data, { recursive: true, force: true });
  return { count, failures };
}
