/*
 * Runs the product screen state against a sample shop and checks who hears of the product in view
 * and where links lead. Before each test the shop, the scene and the surroundings are made anew
 * and kept in variables that the helpers read. A test opens a screen, turns its pages or changes
 * the surroundings, and waits until the reports have followed. It closes the screen itself, while
 * the scene and the shop are closed after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type SampleShop, startSampleShop } from '../../../sample-shop/server.ts';
import type { Page } from '../../app-state/page.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { Product } from '../../domain/product.ts';
import { ShopperScene } from '../../features/product-actions/view/shopper-scene.testing.ts';
import type { ApplicationState } from '../../platform/platform.ts';
import { ProductScreenState } from './product-screen-state.ts';

/**
 * The shop and the scene share this one clock, so that time is the same for both.
 */
const clock = new FakeClock();
let sample: SampleShop;
let scene: ShopperScene;
/** The products that the phone was told of. */
let heard: unknown[];
let opened: Page[];
let isCurrent: boolean;
let around: Surroundings;

class Surroundings extends ChangeNotifier {
  applicationState: ApplicationState = 'resumed';

  /**
   * The state is set and the hub told before the listeners are called, because the screen reads
   * the state in its listener: it suspends its reports at once for anything but "resumed", and
   * otherwise syncs a task later.
   */
  become(state: ApplicationState): void {
    this.applicationState = state;
    scene.hub.lifecycle(state === 'resumed');
    this.notifyListeners();
  }

  /**
   * The application stays "resumed" here, so the screen syncs instead of suspending, and that sync
   * finds isCurrent changed.
   */
  cover(isCovered: boolean): void {
    isCurrent = !isCovered;
    this.notifyListeners();
  }
}

beforeEach(async () => {
  sample = await startSampleShop({ products: 60, clock });
  scene = await ShopperScene.open(sample, clock);
  heard = [];
  opened = [];
  isCurrent = true;
  around = new Surroundings();
  // This has to answer before a screen is opened, since attaching one already starts the reports.
  scene.phone.host.channels.answer('zelvora/platform', {
    notifyProductOpened: (product) => {
      heard.push(product);
      return null;
    },
  });
});
afterEach(async () => {
  // The scene goes first, as it is the one that talks to the shop.
  await scene.close();
  await sample.close();
});

function open(products: readonly Product[], options: { index?: number } = {}) {
  const context = {
    ...scene.context,
    // A getter, because the screen asks again at each sync; a plain value would stay as it was
    // when the screen was opened.
    get isCurrent() {
      return isCurrent;
    },
    pages: { open: (page: Page) => void opened.push(page) } as never,
  };
  const screen = new ProductScreenState({
    hub: scene.hub,
    context,
    products,
    initialIndex: options.index,
  });
  return { screen, close: screen.attach(around) };
}

const seen = () => scene.hub.recentlyViewedProducts.map(({ id }) => id);
const viewers = (product: Product | undefined) => sample.shop.viewers.counts(product?.id ?? 0).total;
const simple = () => scene.hub.products.filter(({ type }) => type === 'simple');

test('everybody hears which product is in view, as long as the shopper sees it', async () => {
  const { hub } = scene;
  const [first, second] = simple();
  const { screen, close } = open(simple().slice(0, 2));
  const watched = () => hub.watchedPage?.product.id;
  await scene.until(() => viewers(first) === 1);
  expect([watched(), seen(), heard]).toEqual([first?.id, [first?.id], [{ productId: first?.id }]]);

  screen.turned(1);
  await scene.until(() => viewers(second) === 1 && viewers(first) === 0);
  expect([watched(), seen()]).toEqual([second?.id, [second?.id, first?.id]]);
  expect(heard).toHaveLength(2);

  around.become('inactive');
  await scene.until(() => viewers(second) === 0);
  around.become('resumed');
  await scene.until(() => viewers(second) === 1);
  around.cover(true);
  await scene.until(() => viewers(second) === 0);
  // Covering ends the viewer's presence but not the watch, which is given up only when the screen
  // is closed.
  expect(watched()).toBe(second?.id);
  around.cover(false);
  await scene.until(() => viewers(second) === 1);

  close();
  await scene.until(() => viewers(second) === 0);
  expect(watched()).toBeUndefined();
  // Coming back to the front and being uncovered both report the product again, yet the phone has
  // heard of each product once.
  expect(heard).toHaveLength(2);
});

test('a page that comes into sight again is seen again; one that was left at once never was', async () => {
  const [first, second] = simple();
  // Index 7 is beyond two products, so it is held to the last one: min(7, 1) is 1.
  const { screen, close } = open(simple().slice(0, 2), { index: 7 });
  expect(screen.index).toBe(1);
  // Turning before the next frame means that the delayed report finds another seed in view and
  // drops the second product.
  screen.turned(0);
  await scene.until(() => seen().length > 0);
  expect(seen()).toEqual([first?.id]);
  screen.turned(1);
  await scene.until(() => seen()[0] === second?.id);
  around.cover(true);
  // Puts the first product in front, so that the renewed view of the second shows in the order.
  scene.hub.recordProductView(first as Product);
  expect(seen()).toEqual([first?.id, second?.id]);
  around.cover(false);
  await scene.until(() => seen()[0] === second?.id);
  close();
});

test('a product that the shop no longer has is reported to nobody', async () => {
  const [product] = simple().slice(-1);
  if (!product) throw new Error();
  const { screen, close } = open([product]);
  await scene.until(() => viewers(product) === 1);
  sample.shop.catalog.remove(product.id);
  // The product was removed in the shop alone; this forced read is how the hub learns of it.
  await expect(scene.hub.loadProduct(product.id, { forceRefresh: true })).rejects.toThrow();
  expect(screen.presented.removed(0)).toBe(true);
  const counted = () => scene.hub.pdpViewerCounts(product.id) !== undefined;
  await scene.until(() => !counted());
  const before = seen();
  around.cover(true);
  around.cover(false);
  // Gives a mistaken report the time to arrive before the comparison.
  await settle();
  expect([counted(), seen()]).toEqual([false, before]);
  close();
});

// The second value is the kind of page opened, the text told to the shopper, or undefined where
// neither happens.
test.each([
  ['https://zelvora.example/product/KNOWN/', 'product'],
  ['https://zelvora.example/%70roduct/KNOWN/', 'product'],
  ['https://www.zelvora.example/product/somewhere-else/', 'storeLink'],
  ['https://zelvora.example/product-category/boards/', 'storeLink'],
  ['https://zelvora.example/my-account/', 'این پیوند از بخش مربوط در برنامه قابل دسترسی است.'],
  ['https://docs.reference.example/modules/', 'reference'],
  ['https://docs.reference.example/a.pdf', 'reference'],
  ['http://docs.reference.example/', undefined],
  ['https://me@docs.reference.example/', undefined],
  ['https://docs.reference.example:8443/', undefined],
  ['javascript:alert(1)', undefined],
  ['', undefined],
  ['https://zelvora.example/wp-content/uploads/files/A.PDF', 'transfers A.PDF'],
  ['https://www.zelvora.example/files/a%20b.zip?x=1', 'transfers a b.zip'],
  ['https://zelvora.example:8443/files/a.zip', 'دریافت فایل شروع نشد. دوباره تلاش کنید.'],
])('the link %s leads to %s', async (link, expected) => {
  const { screen, close } = open(simple().slice(0, 1));
  const known = simple()[1]?.link ?? '';
  // KNOWN becomes the last named part of a real link: "/product/board/" splits into "", "product",
  // "board" and "", and the one before the last is "board".
  await screen.links.openResource(link.replace('KNOWN', known.split('/').at(-2) ?? ''));
  const [page] = opened;
  // An expected text with a space and no opened page is a message, which may come later. Rows that
  // expect undefined do not wait.
  if (expected?.includes(' ') && !page) await scene.until(() => scene.isTold);
  const file = scene.hub.transfers.tasks[0]?.filename;
  const place = page?.kind === 'transfers' ? `transfers ${file}` : page?.kind;
  expect(place ?? scene.told?.[1]).toBe(expected);
  close();
});
