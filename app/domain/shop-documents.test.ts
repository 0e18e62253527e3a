/*
 * Checks how shop data for categories, banners and exchange rates, and the addresses of category
 * art, become values for display, and which input is refused. Nothing is fetched: the input is
 * built here, with the media and store hosts taken from the build settings. The rate and banner
 * tests spread changes over one valid object, so a refusal comes from the changed field alone.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../base/build-settings.ts';
import { Category } from './category.ts';
import { categoryArtUrl } from './category-art-url.ts';
import { HomeHero } from './home-hero.ts';
import { StoreRates } from './store-rates.ts';

const media = `https://${buildSettings.mediaHost}`;
const store = `https://${buildSettings.storeHost}`;

test('a category shows its name decoded and takes only a text as its image', () => {
  const json = { id: '7', name: 'برد &amp; ماژول', slug: 'boards', count: 12, parent: 3, image: { src: 5 } };
  // `toEqual` ignores undefined keys and the class, so a plain object can stand for the instance.
  expect(new Category(json)).toEqual({
    id: 7,
    name: 'برد & ماژول',
    slug: 'boards',
    count: 12,
    parent: 3,
    image: undefined,
  });
});

// Scheme and host come back in lower case and the default port goes, but the path keeps its case,
// as in `a.JPG`.
test.each([
  [`${media}/2024/05/a.webp?v=3`, `${media}/2024/05/a.webp?v=3`],
  [`HTTPS://${buildSettings.mediaHost.toUpperCase()}:443/2024/05/a.JPG`, `${media}/2024/05/a.JPG`],
  [`${store}/wp-content/uploads/2024/05/a.png`, `${store}/wp-content/uploads/2024/05/a.png`],
  [`${store}/other/2024/05/a.png`, undefined],
  [`${store}/2024/05/a.png`, undefined],
  [`${media}/2024/13/a.webp`, undefined],
  [`${media}/2024/05/a.svg`, undefined],
  [`${media}/2024/05/a.webp?v=3&w=4`, undefined],
  [`${media}/2024/05/a.webp?`, undefined],
  [`${media}/2024/05/a.webp#x`, undefined],
  [`${media}/2024/05/x%2Fa.webp`, undefined],
  [`${media}/2024/05/../05/a.webp`, undefined],
  [`${media}:8443/2024/05/a.webp`, undefined],
  [` ${media}/2024/05/a.webp`, undefined],
  [`http://${buildSettings.mediaHost}/2024/05/a.webp`, undefined],
  ['https://elsewhere.example/2024/05/a.webp', undefined],
  [`${media}/2024/05/${'a'.repeat(2048)}.webp`, undefined],
  [undefined, undefined],
])('category art %s becomes %s', (address, expected) => {
  expect(categoryArtUrl(address)).toBe(expected);
});

/**
 * The dollar has no display date here, so its effective date is shown in Persian digits. The
 * yuan's `stale` is a text, which reads as undefined, not as true.
 */
const currency = {
  unit: 'IRT',
  state_revision: `sha256:${'a'.repeat(64)}`,
  dollar_price: 98_000,
  usd_effective_date: '2024-05-01',
  yuan_price: 13_500,
  cny_effective_date: '2024-05-02',
  cny_display_date: '۱۴۰۳/۰۲/۱۳',
  freshness: { usd: { stale: true }, cny: { stale: 'no' } },
};

test('the rates of both currencies, each with a day to show', () => {
  expect(StoreRates.parse(currency)).toEqual({
    revision: currency.state_revision,
    rates: [
      {
        code: 'USD',
        label: 'دلار آمریکا',
        priceToman: 98_000,
        effectiveDate: '2024-05-01',
        displayDate: '۲۰۲۴-۰۵-۰۱',
        stale: true,
      },
      {
        code: 'CNY',
        label: 'یوان چین',
        priceToman: 13_500,
        effectiveDate: '2024-05-02',
        displayDate: '۱۴۰۳/۰۲/۱۳',
        stale: undefined,
      },
    ],
  });
});

// One bad currency drops the other too. 1,000,000,000,000 is one above the highest price, and
// February 2024 ends on the 29th.
test.each([
  { dollar_price: '98000' },
  { dollar_price: 0 },
  { yuan_price: 1_000_000_000_000 },
  { cny_effective_date: '2024-02-30' },
  { cny_effective_date: '2024-13-01' },
  { state_revision: 'a' },
])('rates with %j are refused whole', (fault) => {
  expect(StoreRates.parse({ ...currency, ...fault })).toBeUndefined();
});

test('only the storefront may leave out the unit', () => {
  const { unit, ...open } = currency;
  expect(StoreRates.parse(open)).toBeUndefined();
  expect(StoreRates.parse(open, { storefront: true })).toBeDefined();
  // Only a missing unit is excused; a different one fails for the storefront too.
  expect(StoreRates.parse({ ...currency, unit: 'IRR' }, { storefront: true })).toBeUndefined();
});

test('a banner is shown only with texts that are fit to be shown', () => {
  const json = { action: 'catalog', title: ' خرید ', subtitle: 'ب', action_label: 'ج', product_id: 0 };
  expect(HomeHero.fromJson(json)).toEqual({
    title: 'خرید',
    subtitle: 'ب',
    actionLabel: 'ج',
    productId: undefined,
  });
  expect(HomeHero.fromJson({ ...json, product_id: 4 })?.productId).toBe(4);
  // A hundred emoji are 200 UTF-16 units and still pass, while 100 letters and a space fail
  // although trimming would leave 100.
  expect(HomeHero.fromJson({ ...json, title: '😀'.repeat(100) })).toBeDefined();
  const faults = [{ action: 'link' }, { title: 'a<b' }, { title: ' ' }, { title: `${'a'.repeat(100)} ` }];
  for (const fault of faults) expect(HomeHero.fromJson({ ...json, ...fault })).toBeUndefined();
});
