/*
 * Runs StoreLinkOpening, and the two helpers that choose its page and product, against a made-up
 * hub and page. A test sets the fields of a Scene, opens a link, lets the pending work settle, and
 * then reads where the link has led from `destination`, `tab` and `query`. The opening is started
 * without being awaited, which lets a test hold back an answer, cover the page or start a second
 * attempt while the first is under way.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { accountPages, type Page, type PageKind } from '../../../app-state/page.ts';
import { buildSettings } from '../../../base/build-settings.ts';
import { settle } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { Uri } from '../../../base/uri.ts';
import type { CatalogQuery } from '../../../domain/catalog-query.ts';
import { Product } from '../../../domain/product.ts';
import { StoreLink } from '../../../domain/store-link.ts';
import { ownPage } from './own-page.ts';
import { resolveProductCode } from './resolve-product-code.ts';
import { StoreLinkOpening } from './store-link-opening.ts';

const store = `https://${buildSettings.storeHost}`;
const generic = 'این صفحه فعلاً در دسترس نیست. اتصال را بررسی کنید و دوباره تلاش کنید.';

/** The hub, the account and the page around one link. */
class Scene {
  capabilities = ['native_auth', 'native_forms', 'native_messages', 'native_checkout'];
  readonly auth = {
    privateContextAllowed: true,
    isMiniApp: false,
    hasAccount: true,
    sessionIdentity: 'me' as string | undefined,
    accountId: 7,
    restoreIfNeeded: async () => undefined,
  };
  bootstrap: JsonObject = { business: { name: 'Zelvora' } };
  cartCheckoutReady = true;
  tab = 0;
  query: CatalogQuery | undefined;
  answer: () => Promise<JsonObject> = async () => ({ id: 7 });
  products: readonly Product[] = [];
  /**
   * Any id gives the same permalink, so /product/board/ passes the comparison with the link, while
   * /product/another/ ends with the general message.
   */
  product = (id: number) =>
    new Product({ id, name: 'Board', sku: 'AB', permalink: `${store}/product/board/` });
  syncCart = async () => undefined;
  isCurrent = true;
  signIn: () => void = () => undefined;
  /**
   * Stays undefined as long as the opening has neither closed the page, replaced it nor shown a
   * tab.
   */
  destination: Page | 'closed' | 'tab' | undefined;
  cartOpened = false;

  open(link: string): StoreLinkOpening {
    // `bootstrap` and `cartCheckoutReady` are copied here, so set them before open(). `auth` is
    // the same object and the functions look at the scene when called, so changes to those reach a
    // running attempt.
    const hub = {
      auth: this.auth,
      bootstrap: this.bootstrap,
      cartCheckoutReady: this.cartCheckoutReady,
      capability: (name: string) => this.capabilities.includes(name),
      ensureBootstrap: async () => undefined,
      repository: { resolveLink: () => this.answer(), products: async () => ({ products: this.products }) },
      loadProduct: async (id: number) => this.product(id),
      syncCart: () => this.syncCart(),
      selectTab: (tab: number) => (this.tab = tab),
      refresh: async (query: CatalogQuery) => (this.query = query),
    };
    const target = StoreLink.parse(link);
    if (!target) throw new Error(`No link: ${link}`);
    // The getter below has its own `this`, the page object, so it needs the scene by name.
    const scene = this;
    const opening = new StoreLinkOpening(hub as unknown as AppState, target, {
      get isCurrent() {
        return scene.isCurrent;
      },
      close: () => (this.destination = 'closed'),
      replace: (destination) => (this.destination = destination),
      showTab: (tab) => {
        this.tab = tab;
        this.destination = 'tab';
      },
      signIn: async () => this.signIn(),
      openCart: () => (this.cartOpened = true),
    });
    void opening.open();
    return opening;
  }
}

test.each<[string, Partial<Scene>, unknown]>([
  ['/product/board/', {}, { kind: 'product', products: [expect.objectContaining({ id: 7 })] }],
  ['/product/another/', {}, undefined],
  ['/my-account/orders/', {}, { kind: 'orders' }],
  ['/checkout/', {}, { kind: 'checkout' }],
  ['/about-us/', {}, { kind: 'businessInfo', section: 'about' }],
  ['/about-us/', { bootstrap: {} }, undefined],
  ['/checkout/', { capabilities: ['native_auth'] }, undefined],
])('%s opens its page, or says that it can be tried again', async (path, parts, destination) => {
  // A field given in `parts` replaces the whole default: the last row is left with 'native_auth'
  // alone, and its checkout fails.
  const scene = Object.assign(new Scene(), parts);
  const opening = scene.open(store + path);
  await settle();
  expect(scene.destination).toEqual(destination);
  const failed = { phase: 'ended', message: generic, retry: true };
  // Success leaves the state at 'loading', since the page gives way to its destination and has
  // nothing more to show.
  expect(opening.state).toEqual(destination === undefined ? failed : { phase: 'loading' });
});

test('a category leads past all pages to its products', async () => {
  const scene = new Scene();
  scene.open(`${store}/product-category/boards/`);
  await settle();
  // The 7 is the id from the default answer, handed on as the category of the query.
  expect([scene.destination, scene.tab, scene.query?.category]).toEqual(['tab', 1, 7]);
});

test('a private page asks for a sign-in, and goes when there is none', async () => {
  const scene = new Scene();
  scene.auth.hasAccount = false;
  scene.open(`${store}/my-account/orders/`);
  // The default signIn does nothing, so there is still no account when it returns, and the page
  // closes without a message.
  await settle();
  expect(scene.destination).toBe('closed');
  scene.signIn = () => (scene.auth.hasAccount = true);
  scene.open(`${store}/my-account/orders/`);
  await settle();
  expect(scene.destination).toEqual({ kind: 'orders' });
});

test.each([
  'orders',
  'profile',
  'addresses',
  'contact',
  'about',
  'settings',
  'compare',
  'pcbRequest',
  'importRequest',
  'support',
] as const)('a link of the kind %s is private just when its page belongs to an account', (kind) => {
  // `private` decides whether the opening asks for a sign-in, so it must agree with accountPages.
  // A kind changed on one side alone fails here.
  const link = new StoreLink({ kind, uri: Uri.https(buildSettings.storeHost, '/') });
  const page = ownPage({ bootstrap: new Scene().bootstrap } as unknown as AppState, kind, link);
  expect((accountPages as readonly PageKind[]).includes(page.kind)).toBe(link.private);
});

test('where only public browsing is allowed, a private link leads to the products', async () => {
  const scene = new Scene();
  scene.auth.privateContextAllowed = false;
  const opening = scene.open(`${store}/my-account/orders/`);
  await settle();
  // The message differs from the general one and `retry` is false, which takes a LinkNotice; other
  // errors get the general text and may be retried.
  expect(opening.state).toEqual({
    phase: 'ended',
    message: 'می‌توانید به فروشگاه برگردید و محصولات را ببینید.',
    retry: false,
  });
  opening.browse();
  expect([scene.tab, scene.destination]).toEqual([1, 'tab']);
});

test('a checkout that is not ready shows the cart; one whose shopper has changed fails', async () => {
  const scene = new Scene();
  scene.cartCheckoutReady = false;
  scene.open(`${store}/checkout/`);
  await settle();
  expect([scene.destination, scene.tab, scene.cartOpened]).toEqual(['tab', 3, true]);
  scene.destination = undefined;
  scene.syncCart = async () => {
    // The identity was 'me' when the checkout began. The comparison comes before the look at the
    // cart's readiness, so the attempt fails and doesn't lead to the cart tab.
    scene.auth.sessionIdentity = 'somebody else';
    return undefined;
  };
  const opening = scene.open(`${store}/checkout/`);
  await settle();
  expect([scene.destination, opening.state.phase]).toEqual([undefined, 'ended']);
});

test('a late answer changes nothing: after another attempt, or when something lies over the page', async () => {
  const scene = new Scene();
  const answers: ((answer: JsonObject) => void)[] = [];
  scene.answer = () => new Promise((resolve) => answers.push(resolve));
  const opening = scene.open(`${store}/product/board/`);
  // Makes the first attempt stale, so its answer with id 1 must neither open a product nor close
  // the page.
  void opening.open();
  answers[0]?.({ id: 1 });
  await settle();
  expect(scene.destination).toBeUndefined();
  scene.isCurrent = false;
  answers[1]?.({ id: 7 });
  await settle();
  expect([scene.destination, opening.state.phase]).toEqual([undefined, 'loading']);
});

/**
 * With a `match` the row's own sku needn't be the code: row(1, 'X', 5) is accepted for 'A', and
 * product 5 is loaded, not 1.
 */
const row = (id: number, sku: string, match?: number) => new Product({ id, sku, type: 'variable' }, match);
const model = { id: 5, sku: 'A', name: 'Model', type: 'variation', parent_id: 1 };

test.each<[string, readonly Product[], JsonObject, number | undefined]>([
  ['the one product', [row(1, 'A'), row(2, 'B')], { id: 1, sku: 'A', name: 'Board' }, 1],
  ['a model of a product', [row(1, 'X', 5)], model, 5],
  ['a model of another product', [row(1, 'X', 5)], { ...model, parent_id: 9 }, undefined],
  ['two products', [row(1, 'A'), row(2, 'A')], { id: 1, sku: 'A', name: 'Board' }, undefined],
  ['none', [row(2, 'B')], {}, undefined],
  ['a code that has changed', [row(1, 'A')], { id: 1, sku: 'B', name: 'Board' }, undefined],
])('a code leads to %s', async (_, products, loaded, id) => {
  // The loader ignores the id it is asked for, so a wrong product has to be caught by the checks
  // on what was loaded.
  const found = resolveProductCode(products, 'A', async () => new Product(loaded));
  // Both errors of resolveProductCode begin with these words, so either will do, but an unrelated
  // error won't.
  if (id === undefined) await expect(found).rejects.toThrow('Product code');
  else expect((await found).id).toBe(id);
});

test('what came to nothing below another page begins anew when that has gone, and only then', async () => {
  const scene = new Scene();
  let questions = 0;
  scene.answer = async () => {
    questions++;
    return { id: 7 };
  };
  const opening = scene.open(`${store}/product/board/`);
  scene.isCurrent = false;
  // The first attempt is still under way, so there is nothing to begin anew and the count stays at
  // 1.
  opening.uncovered();
  await settle();
  expect([scene.destination, questions]).toEqual([undefined, 1]);
  scene.isCurrent = true;
  opening.uncovered();
  await settle();
  expect([scene.destination, questions]).toEqual([expect.objectContaining({ kind: 'product' }), 2]);
  // The second attempt cleared the mark when it began and then reached its product, so this call
  // asks nothing.
  opening.uncovered();
  await settle();
  expect(questions).toBe(2);
});
