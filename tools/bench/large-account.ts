import { phoneScreen, startBuiltApplication } from './_built-application.ts';
import { openPage, type SignedInPhone, signInLargeAccount } from './_large-account.ts';
import type { MeasuredLine } from './_measured-line.ts';
import { median, watchWork } from './_page-work.ts';
import type { Benchmark, Figure } from './benchmark.ts';

const rounds = 5;
/** Long enough for a tap and all that comes of it. */
const tapMs = 2500;
/** The same for a start. */
const startMs = 6000;
/** The same one goes on and off. */
const heart = '[data-product] button[aria-label$="علاقه‌ها"]';

interface Cost {
  /** Milliseconds of the processor's time that the page's one thread took: a busy machine adds none. */
  readonly work: number;
  /** Kilobytes written to the phone's preferences and secure store. */
  readonly written: number;
  /** Kilobytes between the phone and the shop. */
  readonly sent: number;
}

type Act = (phone: SignedInPhone) => Promise<Cost>;

/** Presses the first such button on the screen, without the test library's own listeners, which cost time. */
function press(selector: string, line: MeasuredLine): Act {
  return async (phone) => {
    const { page } = phone;
    let written = 0;
    phone.onCall = ({ name, bytes }) => {
      if (name === 'preferences set' || name === 'secureStore write') written += bytes / 1000;
    };
    line.restart();
    const work = await watchWork(page);
    await page.locator(`${selector}:visible`).first().dispatchEvent('click');
    await page.waitForTimeout(tapMs);
    phone.onCall = undefined;
    return { work: await work(), written, sent: line.bytes / 1000 };
  };
}

/** The application once more, on what its phone has kept. */
async function startAgain({ host, address, page: former }: SignedInPhone): Promise<Cost> {
  const context = await former.context().browser()?.newContext(phoneScreen);
  if (!context) throw new Error('The browser is gone');
  const page = await context.newPage();
  const work = await watchWork(page);
  const { rest } = await openPage({ host, address }, page);
  await page.waitForTimeout(startMs);
  const cost = { work: await work(), written: 0, sent: 0 };
  await rest();
  await context.close();
  return cost;
}

/** Looks through all favourites: from then on the phone knows what each of them is. */
async function browseFavorites({ page, rest }: SignedInPhone): Promise<void> {
  await rest(12_000); // the offline catalog, from which most of them come
  await page.getByRole('navigation').getByText('علاقه‌ها', { exact: true }).dispatchEvent('click');
  await page.locator(`${heart}:visible`).first().waitFor();
  await page.mouse.move(180, 500);
  for (let turn = 0; turn < 20; turn++) {
    await page.mouse.wheel(0, 900);
    await page.waitForTimeout(150);
  }
  await rest();
}

/** Beside each other and in turn, so that whatever else the machine does meets both. Gives what it costs each phone. */
async function compare(phones: readonly SignedInPhone[], act: Act): Promise<readonly Cost[][]> {
  const costs = phones.map((): Cost[] => []);
  for (let round = 0; round < rounds; round++) {
    for (const [index, phone] of phones.entries()) {
      await phone.rest(1500);
      costs[index]?.push(await act(phone));
    }
  }
  if (process.env.BENCH_DETAILS) console.log(costs);
  return costs;
}

/** What it costs with the large account. */
function ofLarge(costs: readonly Cost[][], part: keyof Cost): number {
  return median(costs.at(-1)?.map((cost) => cost[part]) ?? []);
}

/** How many times as much it costs with the large account. */
function growth(costs: readonly Cost[][], part: keyof Cost): number {
  const [small = 0, large = 0] = costs.map((all) => median(all.map((cost) => cost[part])));
  return large / small;
}

/** A shopper of ten years does what somebody does who has just begun. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const phones = [
    await signInLargeAccount(application, { favorites: 10, cartLines: 10 }),
    await signInLargeAccount(application, { favorites: 900, cartLines: 300 }),
  ];
  const open = async (tab: string, sight: string) => {
    for (const { page } of phones) {
      await page.getByRole('navigation').getByText(tab, { exact: true }).dispatchEvent('click');
      await page.locator(`${sight}:visible`).first().waitFor();
    }
  };
  await Promise.all(phones.map(browseFavorites));
  const more = 'button[aria-label="افزایش تعداد"]';
  await open('جستجو', heart);
  const favorite = await compare(phones, press(heart, application.line));
  await open('سبد خرید', more);
  const piece = await compare(phones, press(more, application.line));
  for (const { page } of phones) await page.goto('about:blank');
  const start = await compare(phones, startAgain);
  const mostWritten = Math.max(...(favorite.at(-1)?.map(({ written }) => written) ?? []));
  return [
    // A phone keeps all favourites as one text.
    { name: 'favorite-of-900-kilobytes', value: mostWritten, goal: 15 },
    { name: 'favorite-of-900-work', value: growth(favorite, 'work'), goal: 1.3 },
    // The shop answers each edit with the whole cart, which the phone stores as one text.
    { name: 'cart-of-300-kilobytes-written', value: ofLarge(piece, 'written'), goal: 45 },
    { name: 'cart-of-300-kilobytes-sent', value: ofLarge(piece, 'sent'), goal: 160 },
    { name: 'cart-of-300-work', value: growth(piece, 'work'), goal: 2 },
    { name: 'start-with-900-work', value: growth(start, 'work'), goal: 1.3 },
  ];
}

export default { name: 'large-account', run } satisfies Benchmark;
