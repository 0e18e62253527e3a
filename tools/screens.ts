/**
 * `npm run screens -- FOLDER` walks through the started application and writes a picture of every screen:
 * on a phone in light and dark, on a tablet, and with large text, on the smallest phone and held across. It fails where
 * something jumps, and on the phone also where something stands in the way of who can't see or touch. With `--quick` it
 * walks on the phone alone, with usual and with large text, through the build that is there: one of the
 * project's checks. `--only NAME` takes one look, such as "tablet", or one walk; given twice, one walk in one look.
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
  options: {
    quick: { type: 'boolean', default: false },
    only: { type: 'string', multiple: true, default: [] },
  },
});
const folder = positionals[0] ?? 'screens';

const phone = { width: 360, height: 780 };
const everyLook = [
  { name: 'phone', size: phone, dark: false, text: 1 },
  { name: 'phone-dark', size: phone, dark: true, text: 1 },
  { name: 'phone-large-text', size: phone, dark: false, text: 1.6 },
  { name: 'tablet', size: { width: 820, height: 1180 }, dark: false, text: 1 },
  { name: 'small-phone', size: { width: 320, height: 640 }, dark: false, text: 2 },
  { name: 'phone-across', size: { width: 640, height: 320 }, dark: false, text: 1 },
];
const quickLooks = everyLook.filter(({ name }) => name === 'phone' || name === 'phone-large-text');
const everyWalk = Object.keys(walks) as (keyof typeof walks)[];
const { quick, only } = values;
const known = [...everyLook.map(({ name }) => name), ...everyWalk];
const unknown = only.find((name) => !known.some((one) => one === name));
if (unknown !== undefined) {
  console.error(`There is no ${unknown}. What can be looked at alone: ${known.join(', ')}`);
  process.exit(1);
}
const onlyLooks = everyLook.filter(({ name }) => only.includes(name));
const onlyWalks = everyWalk.filter((name) => only.includes(name));
const looks = onlyLooks.length > 0 ? onlyLooks : quick ? quickLooks : everyLook;
const walked = onlyWalks.length > 0 ? onlyWalks : everyWalk;

// The finished build, so that sources that change meanwhile do not reload the page under the walk.
if (!quick && spawnSync('node', ['tools/build.ts'], { stdio: 'inherit' }).status !== 0) {
  process.exit(1);
}
const browser = await chromium.launch({ executablePath: findChromium() });
const began = performance.now();
const ended = new Map(looks.map((look) => [look, { screens: 0, failures: [] as string[] }]));
// No more phones at a time than there are walks: all of them at once would crowd the machine.
const waiting = looks.flatMap((look) => walked.map((name) => ({ look, name })));
const walkOn = async () => {
  for (let next = waiting.shift(); next; next = waiting.shift()) {
    const { look, name } = next;
    const outcome = ended.get(look);
    let walk = await go(look, name);
    outcome?.failures.push(...walk.errors);
    if (walk.troubles.length > 0) {
      // A machine that stalls ends a walk in the middle of a touch, or has an answer come late. What is wrong is so again.
      console.log([`${look.name}, ${name}: once more, because of`, ...walk.troubles].join('\n  '));
      walk = await go(look, name);
      outcome?.failures.push(...walk.errors, ...walk.troubles);
    }
    if (outcome) outcome.screens += walk.count;
  }
};
await Promise.all(everyWalk.map(walkOn));
await browser.close();
for (const [{ name }, { screens, failures }] of ended)
  console.log([`${name}: ${screens} screens in ${join(folder, name)}`, ...failures].join('\n  '));
console.log(`${Math.round((performance.now() - began) / 1000)} s`);
process.exit([...ended.values()].some(({ failures }) => failures.length > 0) ? 1 : 0);

/** One walk on a phone of its own: the errors of the application, and what may be the machine's trouble. */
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
  const errors: string[] = [];
  const troubles: string[] = [];
  const trouble = (message: string) => troubles.push(`${name}: ${message}`);
  let last = 'the start';
  let walker: Walker | undefined;
  await watchJumps(context, (jump) => {
    if (walker?.reasonToMove === undefined) trouble(`after ${last}: ${jump}`);
  });
  const page = await context.newPage();
  page.on('pageerror', (error) => errors.push(`${name}: ${error}`));
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(`${name}: ${message.text()}`);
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
      for (const barrier of await barriersOf(page)) trouble(`${screen}: ${barrier}`);
    };
    walker = new Walker(page, application.host, shoot, application.shopAddress);
    await walks[name](walker);
  } catch (error) {
    trouble(error instanceof Error ? error.message : String(error));
    await page.screenshot({ path: join(target, `${name}-failed.png`) });
  }
  if (walker && walker.story.length > 0)
    writeFileSync(join(target, `${name}.txt`), `${walker.story.join('\n')}\n`);
  // A browser that can't let go of a window ends with the whole run.
  await Promise.race([context.close(), setTimeout(10_000)]);
  await application.close();
  rmSync(data, { recursive: true, force: true });
  return { count, errors, troubles };
}
