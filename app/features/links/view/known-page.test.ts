/*
 * Checks which pages a link can show from what the phone already holds. Each case reads a path
 * with PwaRoute.parse, lays its changes over a made-up phone and compares the page that knownPage
 * finds, or expects nothing.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import type { Page } from '../../../app-state/page.ts';
import { buildSettings } from '../../../base/build-settings.ts';
import { Product } from '../../../domain/product.ts';
import { PwaRoute } from '../pwa-route.ts';
import { knownPage } from './known-page.ts';

const board = new Product({
  id: 7,
  name: 'Board',
  permalink: `https://${buildSettings.storeHost}/product/board/`,
});

/** A phone on which somebody is signed in, and which knows one product. */
const phone = {
  knownProducts: new Map([[board.id, board]]),
  // Product 8 is unknown here, so its link gives no page.
  recallProduct: async (id: number) => (id === board.id ? board : undefined),
  bootstrapKnown: true,
  auth: { privateContextAllowed: true, hasAccount: true, restoreIfNeeded: async () => undefined },
  capability: () => true,
  restoreCart: async () => undefined,
  cartCheckoutReady: true,
};

// The changes replace whole fields, which is why the case without an account spreads the other
// auth values in again.
test.each<[string, Partial<typeof phone>, Page | undefined]>([
  ['/product/id/7/', {}, { kind: 'product', products: [board] }],
  ['/product/board/', {}, { kind: 'product', products: [board] }],
  ['/product/id/8/', {}, undefined],
  ['/product/other/', {}, undefined],
  ['/my-account/orders/', {}, { kind: 'orders' }],
  ['/my-account/orders/', { auth: { ...phone.auth, hasAccount: false } }, undefined],
  ['/my-account/orders/', { bootstrapKnown: false }, undefined],
  ['/checkout/', {}, { kind: 'checkout' }],
  ['/checkout/', { cartCheckoutReady: false }, undefined],
  ['/login/', {}, undefined],
])('%s shows at once what the phone knows: %o', async (path, changes, page) => {
  const link = PwaRoute.parse(path)?.link;
  if (!link) throw new Error('No link');
  // The phone has just the members these cases read, hence the cast by way of unknown.
  expect(await knownPage({ ...phone, ...changes } as unknown as AppState, link)).toEqual(page);
});
