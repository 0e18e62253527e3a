/*
 * Checks where a banner's address leads by pressing it against a small made-up shop. `press` runs
 * the resulting action, if there is one, and returns a word for what was opened.
 */
import { expect, test } from 'vitest';
import { Product } from '../../../domain/product.ts';
import { carouselAction } from './carousel-action.ts';

const shop = 'https://zelvora.example';
/**
 * The first product has no permalink, and the third has its Persian slug in lower-case escapes, so
 * the table can ask for it in plain letters and in upper-case escapes.
 */
const products = [
  new Product({ id: 1 }),
  new Product({ id: 2, permalink: `${shop}/product/relay/` }),
  new Product({ id: 3, permalink: `${shop}/product/%d8%b1%d9%84%d9%87/` }),
];

function press(url: string, { forms = true } = {}): string {
  let done = 'nothing';
  // The query on `foreign` shows that paths alone are compared: `/import/` still finds it.
  const endpoints: Record<string, string> = { pcb: `${shop}/pcb/`, foreign: `${shop}/import/?from=app` };
  const hub = {
    capability: (name: string) => name === 'native_forms' && forms,
    endpoint: (name: string) => endpoints[name],
    knownProducts: new Map(products.map((product) => [product.id, product])),
  };
  const action = carouselAction({ url }, hub, {
    openForm: (form) => {
      done = form;
    },
    openProduct: ({ id }) => {
      done = `product ${id}`;
    },
  });
  action?.();
  return done;
}

// `/product/rel` is contained in the link of product 2 and so passes the quick text search, but
// the comparison of whole paths turns it down.
test.each([
  [`${shop}/product/relay/?ref=banner#top`, 'product 2'],
  [`${shop}/product/rel`, 'nothing'],
  [`${shop}/product/رله/`, 'product 3'],
  [`${shop}/product/%D8%B1%D9%84%D9%87/`, 'product 3'],
  [`${shop}/pcb/`, 'pcb'],
  [`${shop}/import/`, 'foreign'],
  [shop, 'nothing'],
  ['http://zelvora.example/product/relay/', 'nothing'],
  ['https://elsewhere.example/product/relay/', 'nothing'],
  ['', 'nothing'],
])('the banner to «%s» opens: %s', (url, opened) => {
  expect(press(url)).toBe(opened);
});

test('a form that the shop does not offer stays closed', () => {
  expect(press(`${shop}/pcb/`, { forms: false })).toBe('nothing');
});
