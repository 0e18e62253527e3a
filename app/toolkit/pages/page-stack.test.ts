/*
 * Drives the page stack directly, with nothing drawn, and checks results, order and notices. As
 * long as no view is attached, a route counts as shown once it is added and is dropped as soon as
 * it leaves. The last group attaches a view and plays its part by calling `arrived` and
 * `departed`, so the states between opening and ending can be checked one by one.
 */
import { describe, expect, test } from 'vitest';
import { PageStackController, type StackObserver } from './page-stack.ts';
import type { RouteKind, StackRoute } from './stack-route.ts';

const route = (name: string, kind: RouteKind = 'page') => ({ name, kind, view: () => null });
const names = (routes: readonly StackRoute[]) => routes.map((entry) => entry.name).join(' ');

/** Whether a promise has ended by now. */
async function hasEnded(promise: Promise<unknown>): Promise<boolean> {
  // A fresh symbol equals nothing that the promise could give, not even undefined.
  const pending = Symbol();
  await Promise.resolve();
  // The promise stands first in the race, so if it has already ended it wins over the marker,
  // which is ready too. One that fails makes this call fail.
  return (await Promise.race([promise, Promise.resolve(pending)])) !== pending;
}

test('a route gives its result to whoever opened it, and none when it was merely left', async () => {
  const stack = new PageStackController(route('home'));
  const chosen = stack.push<boolean>(route('question', 'dialog'));
  const left = stack.push<boolean>(route('login'));
  // Pops work from the top down: this one closes `login` without a result, the next closes
  // `question` with true.
  expect(stack.pop()).toBe(true);
  expect(stack.pop(true)).toBe(true);
  expect(await chosen).toBe(true);
  expect(await left).toBeUndefined();
});

test('the first page cannot be popped or removed', () => {
  const stack = new PageStackController(route('home'));
  // Nothing guards the first page here, so `maybePop` falls through to `pop`, which refuses
  // because only one route is left.
  expect([stack.canPop, stack.pop(), stack.maybePop(), stack.top.close()]).toEqual([
    false,
    false,
    false,
    false,
  ]);
  expect(names(stack.routes)).toBe('home');
});

test('a page that refuses stays for system back, is told, and closes when the application says so', () => {
  const stack = new PageStackController(route('home'));
  const page = stack.open(route('checkout'));
  let asked = 0;
  // The guard counts each question and refuses every time, as `asked` is at least 1 after the
  // increment.
  const stop = page.guard(() => ++asked > 0);
  // True means that back was used up, not that the page closed: a refusal counts as well.
  expect(stack.maybePop()).toBe(true);
  expect([page.isActive, asked]).toEqual([true, 1]);
  stop();
  expect(stack.maybePop()).toBe(true);
  expect([page.isActive, asked]).toEqual([false, 1]);

  const other = stack.open(route('form'));
  other.guard(() => true);
  // `pop` never asks the guard; only `maybePop` does.
  stack.pop();
  expect(other.isActive).toBe(false);
});

test('the first page may use up back without closing, as the store does with its tabs', () => {
  const stack = new PageStackController(route('home'));
  const tabs = [0, 2];
  // The first back takes 2 off the tabs and is used up. At the second only one tab is left, so the
  // guard lets go, and the first page cannot close: false.
  stack.top.guard(() => tabs.length > 1 && tabs.pop() !== undefined);
  expect([stack.maybePop(), stack.maybePop()]).toEqual([true, false]);
});

test('a route closes itself from below others, once, without touching them', async () => {
  const stack = new PageStackController(route('home'));
  const offer = stack.open<boolean>(route('offer', 'dialog'));
  stack.open(route('product'));
  expect(offer.close(false)).toBe(true);
  // The offer is no longer on the stack, so the second close changes nothing and its result stays
  // false.
  expect(offer.close(true)).toBe(false);
  expect(names(stack.routes)).toBe('home product');
  expect(await offer.result).toBe(false);
});

test('a route of a nested stack is current only while the page around it is', () => {
  const outer = new PageStackController(route('home'));
  const inner = new PageStackController(route('gate'));
  inner.host = outer.top;
  expect(inner.top.isCurrent).toBe(true);
  // The inner stack itself does not change: its top loses its standing only because its host is no
  // longer current.
  void outer.push(route('question', 'dialog'));
  expect(inner.top.isCurrent).toBe(false);
  outer.pop();
  expect(inner.top.isCurrent).toBe(true);
});

test('observers hear every kind of change and each new top once', () => {
  const heard: string[] = [];
  const observer: StackObserver = {
    pushed: (entry) => heard.push(`+${entry.name}`),
    popped: (entry) => heard.push(`-${entry.name}`),
    removed: (entry) => heard.push(`x${entry.name}`),
    replaced: (entry, old) => heard.push(`${old.name}>${entry.name}`),
    topChanged: (top) => heard.push(`top ${top.name}`),
  };
  const stack = new PageStackController(route('home'));
  stack.observe(observer);
  const first = stack.open(route('a'));
  void stack.push(route('b'));
  // `a` lies below `b`, so this is heard as removed, and without a new top.
  stack.remove(first);
  void stack.replace(route('c'));
  void stack.push(route('d'));
  // All closings are one change: `d` and `c` are told singly, but the new top only once, after
  // both.
  stack.popToFirst();
  void stack.push(route('e'));
  // The new first page is added before the old routes go, so the stack is never empty. The top is
  // compared by identity, so a second `home` still counts as a new one.
  stack.reset();
  expect(heard.join(', ')).toBe(
    '+a, top a, +b, top b, xa, b>c, top c, +d, top d, -d, -c, top home, +e, top e, +home, xe, xhome, top home',
  );
  expect(names(stack.routes)).toBe('home');
});

describe('with a view that animates', () => {
  function shown(...pages: string[]) {
    const stack = new PageStackController(route('home'));
    // Must come before the pages are opened, or they would begin as shown and have no entrance to
    // end.
    stack.attach();
    for (const page of pages) stack.arrived(stack.open(route(page)));
    return stack;
  }

  test('the result comes at once, the end only after the closing animation', async () => {
    const stack = shown('product');
    const page = stack.top;
    stack.pop('bought');
    expect(await page.result).toBe('bought');
    expect(await hasEnded(page.closed)).toBe(false);
    // The route is off the stack but still drawn until its animation has ended.
    expect([names(stack.routes), names(stack.drawn)]).toEqual(['home', 'home product']);
    stack.departed(page);
    expect(await hasEnded(page.closed)).toBe(true);
    expect(names(stack.drawn)).toBe('home');
  });

  test('a page below is covered once the next one has arrived, and seen again as soon as that one leaves', () => {
    const stack = shown();
    const home = stack.top;
    const dialog = stack.open(route('question', 'dialog'));
    stack.arrived(dialog);
    expect([home.isCovered, home.isCurrent]).toEqual([false, false]);
    const page = stack.open(route('product'));
    // While the product is still coming in, what lies below remains in sight.
    expect(home.isCovered).toBe(false);
    stack.arrived(page);
    expect([home.isCovered, dialog.isCovered, page.isSettled]).toEqual([true, true, true]);
    stack.pop();
    // The dialog is uncovered at once, but settles only when the page above it has departed.
    expect([dialog.isCovered, dialog.isCurrent, dialog.isSettled]).toEqual([false, true, false]);
    stack.departed(page);
    expect(dialog.isSettled).toBe(true);
  });

  test('going home from afar, only the page in sight leaves with an animation', () => {
    const stack = shown('a', 'b', 'c');
    const dialog = stack.open(route('menu', 'menu'));
    stack.popToFirst();
    // `a` and `b` were covered by `c` and go at once. The menu covers nothing, so `c` was in sight
    // and leaves with it. What is covered is noted before the first closing, since each closing
    // uncovers what lies below.
    expect(names(stack.drawn)).toBe('home c menu');
    expect(dialog.phase).toBe('leaving');
  });

  test('a replaced page stays in sight until the new one has arrived, however often it is replaced', async () => {
    const stack = shown('checkout');
    const old = stack.top;
    void stack.replace(route('receipt'));
    // `receipt` never arrived, so `checkout`, which waited for it, now waits for `orders`, as does
    // `receipt`. Both go when `orders` arrives.
    void stack.replace(route('orders'));
    expect([old.phase, names(stack.drawn)]).toEqual(['replaced', 'home checkout receipt orders']);
    stack.arrived(stack.top);
    expect(names(stack.drawn)).toBe('home orders');
    expect(await hasEnded(old.closed)).toBe(true);
  });

  test('when the view goes away, nobody waits for its animations', async () => {
    const stack = new PageStackController(route('home'));
    const detach = stack.attach();
    const page = stack.open(route('product'));
    stack.pop();
    // Detaching the last view ends the open animations in its stead, so the popped page is dropped
    // and `closed` ends.
    detach();
    expect(await hasEnded(page.closed)).toBe(true);
    expect(stack.open(route('next')).phase).toBe('shown');
  });
});
