/*
 * Drives the whole hub against a scripted shop and phone, and checks which copies of favourites
 * lie in the secure store, for which account, and what a restarted hub shows of them without the
 * network. Each test first goes through `open`, which signs in and turns to the favourites, since
 * products are read only while these are in sight. The outcome is then read back from the store,
 * from a new run or from the hub's own state.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { objectList } from '../../base/json.ts';
import { unpackJson } from '../../base/packed-json.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import { HubScene } from '../hub-scene.testing.ts';
import { StoreTab } from '../store-tab.ts';

/**
 * Fewer than the twelve that a first look has read, so one look at the list loads them all.
 */
const ids = [9, 10, 11, 12, 13];

let scene: HubScene;
beforeEach(async () => {
  scene = new HubScene();
  scene.capabilities.cloud_favorites = true;
  for (const id of ids) scene.put(id, { name: `Board ${id}` });
  answer(ids);
});
afterEach(() => scene.dispose());

/** What the account has. */
function answer(items: readonly number[]): void {
  scene.shop.on('/app-api/account/favorites', { body: { items: [...items], revision: items.length } });
}

/** The shopper signs in and looks at her favourites. */
async function open(): Promise<void> {
  await scene.start();
  await scene.signIn();
  scene.state.selectTab(StoreTab.favorites);
  await scene.settle();
}

/** The favourites of a run without a network. */
async function shownOffline(): Promise<string[]> {
  // Cut off before the restart, so that the new run has only what the phone kept. The shop stays
  // offline afterwards; a test that goes on must switch it on again.
  scene.shop.online = false;
  scene.restart();
  await scene.start();
  return scene.state.savedProducts.map(({ name }) => name);
}

/** The products that the phone keeps for each account, and how many texts they lie in. */
async function kept(): Promise<Record<string, number[]>> {
  const texts = [...(await scene.phone.platform.secureStore.readAll())];
  const products: Record<string, number[]> = {};
  for (const [key, text] of texts) {
    const [name, account = ''] = key.split(':');
    if (name !== 'zelvora.favorite-products') continue;
    // An account's copies may be spread over several texts, so they are pooled here and sorted
    // below, which makes the result independent of how they are divided.
    (products[account] ??= []).push(...objectList(await unpackJson(text)).map(({ id }) => Number(id)));
  }
  for (const list of Object.values(products)) list.sort((a, b) => a - b);
  return products;
}

const names = ids.map((id) => `Board ${id}`);

test('what the account has is kept for a time without the network, and nothing else', async () => {
  await open();
  expect(await kept()).toEqual({ 7: ids });
  expect(await shownOffline()).toEqual(names);
  scene.shop.online = true;
  // 10, 11 and 12 are no longer confirmed, so their copies must go although the hub still
  // remembers the products.
  answer([9, 13]);
  await scene.state.syncFavorites();
  await scene.settle();
  expect(await kept()).toEqual({ 7: [9, 13] });
});

test.each([0, 1])(
  'one long text of former times is given up when all of it has moved, not after %i writes',
  async (writes) => {
    const { preferences, secureStore } = scene.phone.platform;
    await open();
    // Without the newer copies, the former text is the only place from which the next run can take
    // the products.
    for (const key of (await secureStore.readAll()).keys())
      if (key.startsWith('zelvora.favorite-products')) await secureStore.delete(key);
    const former = ids.map((id) => ({ ...scene.products.get(id), description: 'As a page has read it' }));
    await preferences.setString('savedProducts', JSON.stringify(former));

    const write = secureStore.write.bind(secureStore);
    let left = writes;
    secureStore.write = async (key, text) => {
      // With 0 the first write already fails and the former text has to stay; with 1 the first
      // write passes, and the text is expected to be gone.
      if (key.startsWith('zelvora.favorite-products') && --left < 0) throw new Error('Killed');
      await write(key, text);
    };
    expect(await shownOffline()).toEqual(names);
    expect(preferences.has('savedProducts')).toBe(writes === 0);
    secureStore.write = write;
    expect(await shownOffline()).toEqual(names);
  },
);

test('copies that wait for the phone while another account signs in stay with their owner', async () => {
  const { secureStore } = scene.phone.platform;
  await open();
  const held = Promise.withResolvers<void>();
  const write = secureStore.write.bind(secureStore);
  secureStore.write = async (key, text) => {
    // Holds back only what is written for account 7, so that its copies are still under way when
    // account 8 signs in.
    if (key.startsWith('zelvora.favorite-products:7')) await held.promise;
    await write(key, text);
  };
  scene.state.setFavorite(new Product({ ...scene.products.get(1) }), true);
  answer([2]);
  const signingIn = scene.signIn(8, 'session-two');
  held.resolve();
  await signingIn;
  // Product 1 was added just before the change of accounts, so it may or may not be among the
  // copies of 7; it must not turn up under 8.
  expect(await kept()).toEqual({ 7: expect.arrayContaining(ids), 8: [2] });
  expect(scene.state.savedProducts.map(({ id }) => id)).toEqual([2]);
});

test('a favourite that has left a list without a word has its new price once she sees it', async () => {
  const { state, hub } = scene;
  await open();
  await state.refresh(new CatalogQuery({ search: 'Board' }));
  await scene.settle(1000);
  // The new name no longer matches the search for "Board", so the refreshed list comes without
  // product 9 and can't bring its new price.
  scene.put(9, { name: 'Relay 9', prices: { price: '7' } });
  scene.takeAsked();
  await scene.happen('search.invalidated');
  await scene.settle(10_000);
  expect(scene.takeAsked()).toEqual(['/products']);
  const { generation } = hub.memory;
  scene.see(...ids);
  await scene.settle(1000);
  expect(state.savedProducts.find(({ id }) => id === 9)?.price).toBe(7);
  // Seeing all five asks for product 9 alone, and that single read leaves the memory's generation
  // as it was.
  expect([scene.takeAsked(), hub.memory.generation]).toEqual([['/products/9'], generation]);
});
