/*
 * Drives `OrdersState` against a fake shop that serves order ids out of `pages`. Before each test
 * a shopper signs in and gets a new state that has loaded nothing yet. The tests then change
 * `pages`, replace the shop's answer or hold it back, which fixes the order in which things
 * arrive. In this way they pin how pages are joined, renewed, taken from saved answers and healed.
 */
import { beforeEach, expect, test } from 'vitest';
import { settle } from '../../../base/fake-clock.testing.ts';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { OrdersState } from './orders-state.ts';

const path = '/app-api/account/orders';

let scene: AuthScene;
let state: OrdersState;
/** What the shop has on each page. */
let pages: number[][];

beforeEach(async () => {
  scene = new AuthScene();
  // Order 4 stands on two pages, as happens when a new order pushes it down between two requests.
  pages = [[5, 4], [4, 3], [2]];
  answer();
  await scene.signIn();
  state = new OrdersState(scene.auth);
});

/**
 * `pages` is looked up at each request, so a test can assign new pages without calling this again.
 * It is needed after another answer has been set for the path.
 */
function answer(): void {
  scene.shop.on(path, ({ query }) => ({ body: bodyOf(Number(query.page)) }));
}

/**
 * Pages count from 1: of three, the first two promise more and the third does not. A page beyond
 * the end is empty.
 */
function bodyOf(page: number) {
  const items = (pages[page - 1] ?? []).map((id) => ({ id }));
  return { items, pagination: { has_more: page < pages.length } };
}

const shown = () => state.orders.map(({ id }) => Number(id));

test('pages follow each other without a gap, and what moved on to the next one stands once', async () => {
  const started = state.load();
  expect(state.loading).toBe(true);
  await started;
  await state.load({ more: true });
  expect([shown(), state.hasMore]).toEqual([[5, 4, 3], true]);
  await state.load({ more: true });
  expect([shown(), state.hasMore]).toEqual([[5, 4, 3, 2], false]);
  // Nothing is left to fetch, so this fourth call must not reach the shop: three requests for
  // three pages.
  await state.load({ more: true });
  expect(scene.shop.takePaths().filter((asked) => asked === path)).toHaveLength(3);
});

test('news leave the next page on its way, which a list that has begun anew drops', async () => {
  await state.load();
  // Returns once the next page has been asked for but not answered. The usual answer is then put
  // back, so that only this one request is late.
  const askForMore = async () => {
    const late = scene.hold(path);
    const more = state.load({ more: true });
    await late.asked;
    answer();
    return { late, more };
  };
  const kept = await askForMore();
  // Order 6 pushes 4 off the first page, yet 4 has to stay in the list while the second page is
  // still on its way.
  pages = [[6, 5], [4, 3], [2]];
  await state.renew();
  expect([shown(), state.loading, state.loadingMore]).toEqual([[6, 5, 4], false, true]);
  kept.late.give(bodyOf(2));
  await kept.more;
  expect([shown(), state.loadingMore]).toEqual([[6, 5, 4, 3], false]);
  const dropped = await askForMore();
  // The list begins again at [6, 5] while page 3 is awaited. Adding its late [2] would leave a gap
  // where 4 and 3 belong, so it is dropped.
  await state.load();
  dropped.late.give(bodyOf(3));
  await dropped.more;
  expect([shown(), state.loadingMore]).toEqual([[6, 5], false]);
});

// Each row gives the new first page and what a renewal makes of [5, 4, 3]. [6, 5] meets the old
// list at 5, so 4 and 3 can stay. [5, 3] lacks the 4 and [9, 8] meets nothing, so orders could be
// missing in between and only the new page is kept.
test.each([
  ['a new order comes above the ones that were read', [6, 5], [6, 5, 4, 3]],
  ['an order has changed', [5, 4], [5, 4, 3]],
  ['one is gone, so that another may be missing further down', [5, 3], [5, 3]],
  ['more have come than fit on a page', [9, 8], [9, 8]],
])('whoever reads older orders stays with them while there is no gap: %s', async (_, first, orders) => {
  await state.load();
  await state.load({ more: true });
  const later = scene.hold(path);
  void state.renew();
  await later.asked;
  expect([shown(), state.loading]).toEqual([[5, 4, 3], false]);
  pages = [first, [3], [2]];
  later.give(bodyOf(1));
  await settle();
  expect([shown(), state.hasMore]).toEqual([orders, true]);
  // Only what the shopper asks for begins at the top.
  answer();
  await state.load();
  expect(shown()).toEqual(first);
});

test('an order that has changed says so, on whichever page it stands', async () => {
  await state.load();
  await state.load({ more: true });
  // The ids stay and only the status changes. Order 3 stands on the second page alone, so renewing
  // just the first would leave it as it was.
  scene.shop.on(path, ({ query }) => {
    const { items, pagination } = bodyOf(Number(query.page));
    return { body: { items: items.map((order) => ({ ...order, status: 'completed' })), pagination } };
  });
  await state.renew();
  expect(state.orders.map(({ id, status }) => [id, status])).toEqual([
    ['5', 'completed'],
    ['4', 'completed'],
    ['3', 'completed'],
  ]);
});

test('a shop that promises more than it has is not asked without end', async () => {
  await state.load();
  await state.load({ more: true });
  scene.shop.on(path, ({ query }) => ({
    body: { items: query.page === '1' ? bodyOf(1).items : [], pagination: { has_more: true } },
  }));
  // Only the renewal is counted: one request for the first page and one for the second, which is
  // empty. That ends it, although the shop still promises more.
  scene.shop.requests.length = 0;
  await state.renew();
  expect(scene.shop.requests).toHaveLength(2);
});

test('without the shop the last answer is shown as such; success takes an old failure away', async () => {
  await state.load();
  scene.shop.on(path, { status: 500, body: { message: 'فروشگاه پاسخ نمی‌دهد' } });
  // The second page was never read, so no saved answer can stand in and the failure is shown. The
  // first page was, and the full load below falls back on it.
  await state.load({ more: true });
  expect([shown(), state.error]).toEqual([[5, 4], 'فروشگاه پاسخ نمی‌دهد']);
  await state.load();
  expect([shown(), state.cached, state.error]).toEqual([[5, 4], true, undefined]);
  answer();
  await state.load();
  expect(state.cached).toBe(false);
  // An object in place of the list counts as a failure and not as an empty list, so the old orders
  // stay.
  scene.shop.on(path, { body: { items: { 3: { id: 9 } } } });
  await state.load();
  expect([shown(), state.error]).toEqual([[5, 4], 'دریافت سفارش‌ها انجام نشد.']);
});

test('what is shown from the phone is read again, also on a later page', async () => {
  // Reads page 3 past the state, so that a saved answer for it exists when the shop fails later
  // on.
  await scene.auth.orders(3);
  await state.load();
  scene.shop.on(path, 503);
  await state.load({ more: true });
  answer();
  await state.load({ more: true });
  expect(shown()).toEqual([5, 4, 3]);
  scene.shop.on(path, 503);
  await state.load({ more: true });
  expect([shown(), state.cached, state.isCutOff]).toEqual([[5, 4, 3, 2], true, true]);
  answer();
  // The 1 is new on page 3, so it shows up only if healing really asks the shop again.
  pages[2] = [2, 1];
  await state.heal();
  expect([shown(), state.cached, state.isCutOff]).toEqual([[5, 4, 3, 2, 1], false, false]);
});

test('old orders heal, although those after them could be read since', async () => {
  await state.load();
  scene.shop.on(path, 503);
  await state.renew();
  await state.load({ more: true });
  answer();
  await state.load({ more: true });
  // Page 2 is fresh by now, but page 1 is still the saved one, so the list as a whole counts as
  // cached.
  expect([shown(), state.cached, state.isCutOff]).toEqual([[5, 4, 3], true, true]);
  pages[0] = [6, 5];
  await state.heal();
  expect([shown(), state.cached, state.isCutOff]).toEqual([[6, 5, 4, 3], false, false]);
});

test('the answer for a shopper who has left is not shown to anybody', async () => {
  const late = scene.hold(path);
  const started = state.load();
  await late.asked;
  // She signs out while the answer is on its way. It must be thrown away, and the loading must end
  // all the same.
  await scene.auth.logout();
  late.give(bodyOf(1));
  await started;
  expect([shown(), state.loading]).toEqual([[], false]);
});
