/*
 * Sends links through the phone's channel into a whole root scene and looks at what they change:
 * the tab, the pages above the first one, the query of the list and the calls back to the phone.
 * Besides the destination of each kind of link, the tests cover the starting link, repeated taps,
 * a closed store and links that the application does not know.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import type { StoreLinkKind } from '../../domain/store-link.ts';
import { HostError } from '../../platform/platform.ts';
import { RootScene } from './root-scene.testing.ts';

const store = `https://${buildSettings.storeHost}`;
const webApp = `https://${buildSettings.webAppHost}`;

/**
 * Only the kind of the link is compared; its other fields may be anything.
 */
const openedLink = (kind: StoreLinkKind) => ({ kind: 'storeLink', link: expect.objectContaining({ kind }) });

// Each row holds the link, the number of the tab, the pages above the first one and the search. An
// undefined search means that the list was not asked to refresh, while an empty one means a
// refresh without search words.
test.each<[string, number, readonly unknown[], string | undefined]>([
  [`${store}/`, 0, [], undefined],
  [`${webApp}/#store-rates`, 0, [{ kind: 'rates' }], undefined],
  [`${store}/shop/?s=esp%2032`, 1, [], 'esp 32'],
  [`${webApp}/catalog/?zvl_sort=price-low&zvl_search=led`, 1, [], 'led price'],
  [`${store}/shop/#zv-open=${'0a'.repeat(16)}`, 1, [], ''],
  [`${webApp}/favorites/`, 2, [], undefined],
  [`${store}/cart/`, 3, [], undefined],
  [`${store}/my-account/`, 4, [], undefined],
  [`${store}/product/abc/`, 0, [openedLink('product')], undefined],
  ['zelvora://product/AB-1', 0, [openedLink('productCode')], undefined],
])('%s leads to its tab or page', async (link, tab, pages, search) => {
  const scene = await new RootScene().open();
  // With the welcome still ahead, `showsStore` can only be true below because the link itself
  // reveals the store.
  scene.hub.settings.welcomed = false;
  await scene.link(link);
  expect([scene.hub.tab, scene.pages, scene.root.gates.showsStore]).toEqual([tab, pages, true]);
  const [query] = scene.hub.queries;
  // The order is added only when it is not automatic: searching `led` by price reads `led price`.
  const sort = query && query.orderBy !== 'auto' ? ` ${query.orderBy}` : '';
  expect(query && query.search + sort).toBe(search);
});

test('the link that started the application opens first; the search link goes to the search field', async () => {
  const scene = new RootScene();
  // Must be set before the scene opens, since the question is asked once, right after the first
  // frame.
  scene.answers.initialLink = () => `${webApp}/catalog/#focus-search`;
  await scene.open();
  expect([scene.hub.tab, scene.root.catalogDialog.value]).toEqual([1, 'focus-search']);
  scene.close();
  // The scene keeps its link listener after closing, so it is the intake itself that has to drop
  // this link.
  await scene.link(`${store}/cart/`);
  expect(scene.hub.tab).toBe(1);
});

test('a tap that the phone delivers twice opens one page, and each link leaves the last one behind', async () => {
  const scene = await new RootScene().open();
  const link = `${store}/product/abc/`;
  await scene.link(link);
  const [, first] = scene.root.navigator.routes;
  // The time counts from the link that was opened, not from the dropped repeat: at 2999 ms the
  // same route stays, and one millisecond later a new one replaces it.
  await scene.clock.advance(2999);
  await scene.link(link);
  expect(scene.root.navigator.routes[1]).toBe(first);
  await scene.clock.advance(1);
  await scene.link(link);
  expect([scene.root.navigator.routes[1] === first, scene.pages]).toEqual([false, [openedLink('product')]]);
  await scene.link(`${store}/product/def/`);
  expect(scene.pages).toEqual([openedLink('product')]);
});

test('while the store is closed a link waits, the newest one, and nothing goes back to the phone', async () => {
  const scene = await new RootScene().open();
  scene.hub.clientSupport.set({ isHeld: true });
  await scene.link(`${store}/cart/`);
  await scene.link(`${store}/product/abc/`);
  // An unknown link neither takes the place of the waiting one nor is handed back later.
  await scene.link('https://elsewhere.example/');
  expect([scene.hub.tab, scene.pages]).toEqual([0, []]);
  scene.hub.clientSupport.set({ isHeld: false });
  await settle();
  expect(scene.pages).toEqual([openedLink('product')]);
  expect(scene.asked.map(([method]) => method)).not.toContain('openUnsupportedLink');
});

test('what the application does not know goes back to the phone, which may refuse it', async () => {
  const scene = await new RootScene().open();
  const url = 'https://elsewhere.example/';
  await scene.link(url);
  // The first link found no handler for this method and the second meets a refusal; both calls are
  // recorded, for an unknown link is never held to be a repeat.
  scene.answers.openUnsupportedLink = () => {
    throw new HostError('refused');
  };
  await scene.link(url);
  const handedBack = () => scene.asked.filter(([method]) => method === 'openUnsupportedLink');
  expect(handedBack()).toEqual([
    ['openUnsupportedLink', { url }],
    ['openUnsupportedLink', { url }],
  ]);
  // A value that is not text and a shop link with a malformed id are both swallowed: no tab, no
  // page and no further call to the phone.
  for (const odd of [5, `${store}/shop/#zv-open=1`]) await scene.link(odd);
  expect([scene.hub.tab, scene.pages, handedBack().length]).toEqual([0, [], 2]);
});
