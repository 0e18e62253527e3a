import type { Browser } from 'playwright-core';
import { buildSettings } from '../../app/base/build-settings.ts';
import { type BuiltPhone, phoneScreen, startBuiltApplication } from './_built-application.ts';
import { signInLargeAccount } from './_large-account.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 7;

/** Where a link leads, and what tells that its page is there. */
interface Door {
  readonly name: string;
  readonly path?: string;
  readonly words: string;
}

/** What may hold the words. */
const places = 'h1, button';

/** Runs in the page: tells in the console, once, when the words are painted where a finger could touch them. */
function watch({ words, places }: { words: string; places: string }): void {
  const isThere = () =>
    [...document.querySelectorAll(places)].some((element) => {
      if (!element.textContent.includes(words)) return false;
      const { x, y, width, height } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    });
  const look = () => {
    if (!isThere()) {
      requestAnimationFrame(look);
      return;
    }
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => console.debug(`stands ${performance.now()}`);
    port2.postMessage(undefined);
  };
  requestAnimationFrame(look);
}

/** Milliseconds from the start until the page stands there, on a processor slowed four times. */
async function start(
  browser: Browser,
  { host, address }: BuiltPhone,
  { path, words }: Door,
): Promise<number> {
  host.phone.initialLink = path === undefined ? null : `https://${buildSettings.webAppHost}${path}`;
  const context = await browser.newContext({ ...phoneScreen, hasTouch: true, isMobile: true });
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.addInitScript(watch, { words, places });
  const told = page.waitForEvent('console', (message) => message.text().startsWith('stands'));
  await page.goto(address, { waitUntil: 'commit' });
  const time = Number((await told).text().split(' ')[1]);
  await context.close();
  return time;
}

/** Who comes by a link sees what it shows, and nothing else before: how much later than the home page without one? */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const phone = await signInLargeAccount(application, { favorites: 0, cartLines: 3 });
  const { page } = phone;
  await page.getByRole('navigation').getByText('خانه').tap();
  const tile = page.locator('[data-product]:visible').first();
  const product = await tile.getAttribute('data-product');
  await tile.tap({ position: { x: 60, y: 60 } });
  await phone.rest();
  await page.context().close();

  const home: Door = { name: 'home', words: 'علاقه‌ها' };
  const doors: readonly Door[] = [
    { name: 'cart', path: '/cart/', words: 'ادامه خرید' },
    { name: 'product', path: `/product/id/${product}/`, words: 'افزودن' },
    { name: 'orders', path: '/my-account/orders/', words: 'سفارش‌های من' },
    { name: 'checkout', path: '/checkout/', words: 'تکمیل خرید' },
  ];
  const times = new Map<Door, number[]>();
  for (let round = 0; round < rounds; round++) {
    for (const door of [home, ...doors]) {
      const time = await start(application.browser, phone, door);
      times.set(door, [...(times.get(door) ?? []), time]);
    }
  }
  if (process.env.BENCH_DETAILS) console.log(...times.values());
  // Whatever else the machine does makes a start slower, and none quicker.
  const quickest = (door: Door) => Math.min(...(times.get(door) ?? []));
  return doors.map((door) => ({
    name: `start-by-link-${door.name}`,
    value: quickest(door) / quickest(home),
    goal: 1.8,
  }));
}

export default { name: 'start-by-link', run } satisfies Benchmark;
