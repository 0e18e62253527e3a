/*
 * Drives the store page in a browser through its tabs, search, selection and cart. Each test opens
 * a store of its own with openStore() and gets the rendered screen together with the hub behind
 * it, so that what the shopper sees can be compared with what the state says. Tabs are reached
 * through goTo() with their Persian names, and elements are mostly found by role and label, so a
 * changed wording breaks these tests. Where layout matters, the tests measure rectangles and ask
 * the browser which element lies at a point.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { StoreTab } from '../../app-state/store-tab.ts';
import { deferred } from '../../base/deferred.ts';
import { judgeTaps } from '../../toolkit/taps/judge-taps.ts';
import { openStore } from './store-scene.testing.tsx';

test('a letter never waits for the list, and the shopper finds every tab as she left it', async () => {
  const { screen, stack, hub, device, goTo } = await openStore();
  await goTo('جستجو');
  const field = screen.getByRole('searchbox', { name: 'نام محصول، مدل یا کد کالا' });
  const results = screen.getByRole('list', { name: 'محصولات' });
  await expect.element(results.getByRole('listitem').first()).toBeVisible();

  // The letter is there before the list has moved.
  await field.click();
  const shown = { letter: '', hadResults: false };
  // The microtask runs before any timer or answer from the network can, so `shown` holds what the
  // page looked like right at the key press. Every further letter overwrites it, which is why it
  // is compared before the rest of the word is typed.
  field.element().addEventListener('input', () => {
    queueMicrotask(() => {
      shown.letter = (field.element() as HTMLInputElement).value;
      shown.hadResults = results.elements().length > 0;
    });
  });
  // Gone again as soon as the shop has answered, so it is looked for at every change.
  let wasShown = false;
  const progress = new MutationObserver(() => {
    // Once true it stays true, however soon the text goes. textContent joins neighbouring nodes
    // without a space, so the words and the search term may run together as they do here.
    wasShown ||= document.body.textContent.includes('در حال جست‌وجوesp32');
  });
  progress.observe(document.body, { subtree: true, childList: true, characterData: true });
  await userEvent.keyboard('e');
  expect(shown).toEqual({ letter: 'e', hadResults: true });
  await userEvent.keyboard('sp32');
  await expect.poll(() => wasShown).toBe(true);
  progress.disconnect();
  await expect.element(screen.getByRole('heading', { name: 'نتایج جستجو' })).toBeVisible();
  // Who does not see the products come hears of them.
  await expect.element(screen.getByText(/^[1-9]\d* محصول پیدا شد$/)).toBeInTheDocument();
  await expect.element(results.getByRole('listitem').first()).toBeVisible();
  expect(hub.query.search).toBe('esp32');

  const scroller = results.element().parentElement?.closest<HTMLElement>('[tabindex="-1"]');
  scroller?.scrollTo(0, 500);
  await goTo('علاقه‌ها');
  await expect.element(screen.getByText('علاقه‌ها همراه حساب شما')).toBeVisible();
  await goTo('سبد خرید');
  // The array is filled from left to right, so each hub.tab is read right after the step back
  // before it: from the cart to the favourites (2), then to the products (1).
  expect([device.back(), hub.tab, device.back(), hub.tab]).toEqual([true, 2, true, 1]);
  await expect.element(results).toBeVisible();
  expect(scroller?.scrollTop).toBe(500);
  // From the products one step leads home (0). There the store's guard lets the step go, and as
  // the stack has no page to pop, back() answers false.
  expect([device.back(), hub.tab, device.back(), stack.canPop]).toEqual([true, 0, false, false]);
});

test('who does not see the products hears how many there are after a filter or another order, not before', async () => {
  const { screen, hub, goTo } = await openStore();
  await goTo('جستجو');
  await expect
    .element(screen.getByRole('list', { name: 'محصولات' }).getByRole('listitem').first())
    .toBeVisible();
  const count = screen.getByText(/محصول پیدا شد$/);
  expect(count.elements()).toEqual([]);
  for (const choice of [{ inStock: true }, { orderBy: 'title', order: 'asc' }] as const) {
    await hub.applyCatalogFilters(hub.query.copyWith(choice));
    await expect.element(count).toHaveTextContent(`${hub.total} محصول پیدا شد`);
  }
});

test('products stay where they are when those of the shop take the place of the kept ones', async () => {
  const { screen, hub, goTo } = await openStore();
  await goTo('جستجو');
  const first = screen.getByRole('list', { name: 'محصولات' }).getByRole('listitem').first();
  await expect.element(first).toBeVisible();
  const place = () => first.element().getBoundingClientRect().top;
  const before = place();
  const note = screen.getByText(/^نتایج ذخیره‌شده/);
  const areKept = vi.spyOn(hub, 'localResults', 'get');
  areKept.mockReturnValue(true);
  // A replaced getter tells nobody, so the listeners have to be called by hand for the page to
  // read it again.
  hub.notifyListeners();
  await expect.element(note).toBeVisible();
  const below = place();
  expect(below).toBeGreaterThan(before);
  areKept.mockReturnValue(false);
  hub.notifyListeners();
  await expect.element(note).not.toBeVisible();
  // The note is out of sight but its room stays: the product keeps the lower place, to within half
  // a pixel. Moving back to `before` would pull it away from under the shopper's finger.
  expect(place()).toBeCloseTo(below, 0);
  const { query } = hub;
  // A new search is what takes the note out of the document, and going back to the first query
  // must not bring it in again.
  await hub.refresh(query.copyWith({ search: 'esp32' }));
  await expect.element(note).not.toBeInTheDocument();
  await hub.refresh(query);
  await expect.element(screen.getByRole('heading', { name: 'همه محصولات' })).toBeVisible();
  await expect.element(note).not.toBeInTheDocument();
});

test('who taps twice to clear a search does not open the camera', async () => {
  let scans = 0;
  const scan = () => {
    scans++;
    return { state: 'cancelled' };
  };
  const { screen, hub, goTo } = await openStore({ channels: { 'zelvora/product-qr': { scan } } });
  onTestFinished(judgeTaps());
  await goTo('جستجو');
  const field = screen.getByRole('searchbox', { name: 'نام محصول، مدل یا کد کالا' });
  await field.fill('esp32');
  await screen.getByRole('button', { name: 'پاک کردن جستجو' }).dblClick();
  await expect.element(field).toHaveValue('');
  // The counter is not set back after the double click, so a scan started by its second tap would
  // be counted beside this one.
  await screen.getByRole('button', { name: 'اسکن کد QR کالا' }).click();
  await expect.poll(() => scans).toBe(1);
  expect(hub.query.search).toBe('');
});

test('no tab lies over the navigation, also on a phone that is turned', async () => {
  await page.viewport(640, 330);
  onTestFinished(() => page.viewport(360, 780));
  const { screen, goTo } = await openStore();
  const navigation = screen.getByRole('navigation');
  for (const name of ['حساب من', 'سبد خرید', 'علاقه‌ها']) {
    await goTo(name);
    const label = navigation.getByText('علاقه‌ها', { exact: true }).element();
    const { x, y, width, height } = label.getBoundingClientRect();
    // Hit testing gives the topmost element at the middle of the label. If the content of a tab
    // reached over the bar, that content would be found in place of the label.
    expect(document.elementFromPoint(x + width / 2, y + height / 2)).toBe(label);
  }
});

test('ticked products that can be bought go into the cart together, which ends the selection', async () => {
  const { screen, hub, goTo } = await openStore();
  await goTo('جستجو');
  const tiles = screen.getByRole('list', { name: 'محصولات' }).getByRole('listitem');
  await expect.element(tiles.first()).toBeVisible();
  await tiles.first().click({ button: 'right' });
  await screen.getByRole('menuitem', { name: 'انتخاب چند کالا' }).click();
  const bar = screen.getByRole('group', { name: 'کالاهای انتخاب‌شده' });
  await expect.element(bar.getByText('1 انتخاب')).toBeVisible();
  const all = bar.getByRole('checkbox');
  await expect.element(all).toBePartiallyChecked();
  await all.click();
  await expect.element(bar.getByText(`${hub.products.length} انتخاب`)).toBeVisible();
  await expect.element(all).toBeChecked();
  await bar.getByRole('button', { name: 'افزودن کالاهای قابل خرید به سبد' }).click();
  await expect.element(bar).not.toBeInTheDocument();
  // Products that cannot be bought were ticked too and are left out of the expected number. The
  // comparison is with the whole cart, so it counts on an empty one at the start.
  expect(hub.cartCount).toBe(hub.products.filter(({ purchasable }) => purchasable).length);
});

test('a tick moves no product but one that would be covered, and chooses no other when its spot is touched again', async () => {
  const { screen, hub, goTo } = await openStore();
  if (hub.grid) hub.toggleGrid();
  await goTo('جستجو');
  const list = screen.getByRole('list', { name: 'محصولات' });
  const boxes = list.getByRole('checkbox');
  await expect.element(boxes.nth(2)).toBeInTheDocument();
  const placeOf = (box: Element) => box.getBoundingClientRect().top;
  // These are the elements themselves and not locators, so later measurements are of the same
  // three boxes.
  const [first, second, third] = boxes.elements();
  if (!first || !second || !third) throw new Error('There are rows');
  const places = [first, second].map(placeOf);
  await boxes.first().click();
  const bar = screen.getByRole('group', { name: 'کالاهای انتخاب‌شده' });
  await expect.element(bar).toBeVisible();
  const moved = [first, second].map((box, at) => Math.abs(placeOf(box) - (places[at] ?? 0)));
  expect(Math.max(...moved)).toBeLessThan(1);

  // Whoever ends it by keys goes on where she was.
  await userEvent.tab();
  const end = bar.getByRole('button', { name: 'پایان انتخاب' });
  end.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(bar).not.toBeInTheDocument();
  const product = first.closest('[data-product]');
  await expect.poll(() => product?.contains(document.activeElement)).toBe(true);

  // The third row's box lies where the bar comes.
  const scroller = list.element().closest<HTMLElement>('[tabindex="-1"]');
  if (!scroller) throw new Error('The list can be moved');
  // Puts the lower edge of the third box 19 pixels above that of the scrolling area. With edges at
  // 700 and 600 the list moves on by 700 - 600 + 19 = 119, and the box ends at 581.
  scroller.scrollTop += third.getBoundingClientRect().bottom - scroller.getBoundingClientRect().bottom + 19;
  // Taken before the click, because this is the spot a second tap would hit after the box has
  // moved up.
  const { x, y, width, height } = third.getBoundingClientRect();
  await boxes.nth(2).click();
  await expect.element(bar).toBeVisible();
  expect(third.getBoundingClientRect().bottom).toBeLessThan(bar.element().getBoundingClientRect().top);
  const under = document.elementFromPoint(x + width / 2, y + height / 2);
  // The old spot now belongs to the bar, but neither a field nor a button of it lies there.
  expect([bar.element().contains(under), under?.matches('input, button')]).toEqual([true, false]);

  // Whoever has read on and comes back from another tab finds the list as she left it.
  scroller.dispatchEvent(new WheelEvent('wheel')); // from here on the list is hers
  scroller.scrollTop = 2000;
  hub.selectTab(StoreTab.home);
  await expect.element(list).not.toBeInTheDocument();
  hub.selectTab(StoreTab.products);
  await expect.element(bar.getByText('1 انتخاب')).toBeVisible();
  // Not exactly 2000, which allows for some correction; a list that came back at its top would
  // fail.
  expect(scroller.scrollTop).toBeGreaterThan(1500);
});

test('nobody who is signed in is taken for a guest while the phone still unlocks the account', async () => {
  const { promise: unlocked, resolve: unlock } = deferred<void>();
  const { screen, goTo } = await openStore({ account: 101, unlocked });
  await goTo('سبد خرید');
  await expect.element(screen.getByRole('heading', { name: 'سبد خرید' })).toBeVisible();
  await goTo('علاقه‌ها');
  await expect.element(screen.getByRole('heading', { name: 'علاقه‌های من' })).toBeVisible();
  await goTo('حساب من');
  await expect.element(screen.getByRole('heading', { name: 'حساب من' })).toBeVisible();
  await expect.element(screen.getByRole('button', { name: /^تنظیمات/ })).toBeVisible(); // needs nobody's name
  // Checked after three tabs have been opened while the account is locked. Neither an invitation
  // to sign in nor an empty cart may be claimed before the account is known; the second is
  // expected once it is open.
  expect(screen.getByText(/ورود به حساب|سبد خرید شما خالی است/).elements()).toEqual([]);
  unlock();
  await expect.element(screen.getByText('سلام، سارا احمدی')).toBeVisible();
  await goTo('علاقه‌ها');
  await expect.element(screen.getByText('فهرست علاقه‌ها خالی است')).toBeVisible();
  await goTo('سبد خرید');
  await expect.element(screen.getByText('سبد خرید شما خالی است')).toBeVisible();
});

test('more favourites come also when the last ones have only filled the row at whose end the shopper lies', async () => {
  const { screen, hub, goTo } = await openStore({ account: 'new' });
  await goTo('جستجو');
  await expect.poll(() => hub.products.length).toBeGreaterThan(10);
  // A copy, because save() takes products off its front and must not shorten the hub's own list.
  // More than ten are enough for the five at the start and the two that must follow.
  const products = [...hub.products];
  const save = (count: number) => {
    for (const product of products.splice(0, count)) hub.setFavorite(product, true);
  };
  save(5);
  // Each call brings just one more. With two tiles to a row the sixth fills the gap beside the
  // fifth, the list gets no longer and no scrolling follows, and yet a seventh has to be asked
  // for.
  hub.loadMoreFavorites = async () => save(1);
  await goTo('علاقه‌ها');
  const tiles = screen.getByRole('list', { name: 'علاقه‌های من' });
  await expect.element(tiles.getByRole('listitem').first()).toBeVisible();
  const scroller = tiles.element().closest<HTMLElement>('[tabindex="-1"]');
  scroller?.scrollTo(0, 1e6);
  await expect.poll(() => hub.savedProducts.length).toBeGreaterThan(6);
});

test('the first stop of the keys leads past a list to the bar, and is unseen without them', async () => {
  const { screen, goTo } = await openStore();
  const link = screen.getByRole('button', { name: 'رفتن به نوار پایین' });
  await expect.element(link).toBeInTheDocument();
  // Tells whether the link is on top at its own middle. Outside the window elementFromPoint()
  // gives null, which the link does not contain, so a link moved off the page counts as unseen.
  const isSeen = () => {
    const { x, y, width, height } = link.element().getBoundingClientRect();
    return link.element().contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  await goTo('جستجو');
  expect(isSeen()).toBe(false);
  screen.getByRole('main').element().focus();
  await userEvent.tab();
  await expect.element(link).toHaveFocus();
  expect(isSeen()).toBe(true);
  await userEvent.keyboard('{Enter}');
  const tab = screen.getByRole('navigation').getByRole('button', { name: 'جستجو', exact: true });
  await expect.element(tab).toHaveFocus();
  expect(isSeen()).toBe(false);
});
