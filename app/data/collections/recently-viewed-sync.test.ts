/*
 * Tests the history of viewed products with a scripted shop, a clock moved by hand and a vault in
 * memory. A scene holds what outlives a run, the stored texts and the shop's list, so starting a
 * new history on it plays the next run. Tests view products, let time pass, and then compare the
 * list shown, the requests sent and the text stored. Storing and sending happen in the background,
 * so they wait with `settle` or an advance of the clock before they look.
 */
import { beforeEach, expect, test } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import { instantText } from '../../base/instant.ts';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import { type ScriptedAnswer, type ScriptedRequest, sampleProduct } from '../scripted-shop.testing.ts';
import { RecentlyViewedSync } from './recently-viewed-sync.ts';
import { readViews, type Views, writeViews } from './view-history.ts';

const path = '/app-api/account/recently-viewed';

/** A phone with a secure store that can fail, and an account whose history the shop keeps. */
class HistoryScene extends AuthScene {
  /**
   * By owner: `guest`, or the account's id as text, such as `7`.
   */
  readonly stored = new Map<string, string>();
  readable = true;
  cloud = true;
  account: Views = new Map();
  readonly known = new Map<number, Product>();
  /**
   * Must come after `known`, which is handed over at this moment. `answer` may come later, since
   * it is looked up when a request arrives.
   */
  history = this.start();

  /** The application as it starts on what earlier runs stored. */
  start(): RecentlyViewedSync {
    // Looks up `answer` at each request, so a test can replace it while a history runs.
    this.shop.on(path, (request) => this.answer(request));
    this.history = new RecentlyViewedSync({
      auth: this.auth,
      clock: this.clock,
      enabled: () => this.cloud,
      knownProducts: this.known,
      notify: () => undefined,
      vault: {
        read: async (owner) => {
          if (!this.readable) throw new Error('locked');
          return this.stored.get(owner);
        },
        write: async (owner, text) => void this.stored.set(owner, text),
      },
    });
    // Ties the listener to this history; through `this.history` it would call whichever was
    // started last.
    const { history } = this;
    this.auth.addListener(() => history.accountChanged());
    return history;
  }

  answer = ({ method, body }: ScriptedRequest): ScriptedAnswer => {
    // Posted views replace those of the same product, and like a GET the answer is the account's
    // whole list.
    if (method === 'POST') this.account = new Map([...this.account, ...readViews(JSON.parse(body).views)]);
    return { body: { items: writeViews(this.account) } };
  };

  view(id: number, more: JsonObject = {}): void {
    this.history.viewed(new Product(sampleProduct(id, more)));
  }

  /**
   * Empties the log of requests, so the next call tells only of later ones. Each inner list is one
   * POST; GETs are dropped.
   */
  takeSent(): number[][] {
    return this.shop.requests
      .splice(0)
      .filter(({ method, path: asked }) => method === 'POST' && asked === path)
      .map(({ body }) => JSON.parse(body).views.map((view: JsonObject) => view.product_id));
  }

  get shown(): number[] {
    return this.history.products.map(({ id }) => id);
  }
}

let scene: HistoryScene;
beforeEach(() => {
  scene = new HistoryScene();
});

test('the list holds the last thirty products, the newest first, each once', async () => {
  scene.view(1);
  await scene.clock.advance(14_999);
  // One millisecond short of fifteen seconds, and 1 is still the newest, so this is no new view.
  scene.view(1);
  scene.view(2);
  scene.view(3);
  expect(scene.shown).toEqual([3, 2, 1]);
  await scene.clock.advance(1);
  // Product 3 is the newest now, so the fifteen seconds don't matter and 1 moves to the front.
  scene.view(1);
  expect(scene.shown).toEqual([1, 3, 2]);
  // Three that change nothing: a view older than the one known, a variation, and a product whose
  // name is just a dash.
  scene.history.viewed(new Product(sampleProduct(2)), { at: scene.clock.now() - 60_000 });
  scene.view(4, { type: 'variation' });
  scene.view(5, { name: ' — ' });
  expect(scene.shown).toEqual([1, 3, 2]);
  // These 29 and product 1 make thirty, so 3 and 2, which were seen before it, fall out.
  for (let id = 100; id < 129; id++) {
    await scene.clock.advance(1);
    scene.view(id);
  }
  await settle();
  expect([scene.shown.length, scene.shown.at(-1)]).toEqual([30, 1]);
  const { items, products } = JSON.parse(scene.stored.get('guest') ?? '');
  expect([items.length, products.length]).toEqual([30, 30]);
  expect(items[0]).toEqual({ product_id: 128, viewed_at: instantText(scene.clock.now()) });
});

test('a guest’s list survives a store that can’t be read at first', async () => {
  scene.view(1);
  scene.view(2);
  await settle();
  scene.readable = false;
  scene.start();
  await scene.history.initialize();
  await scene.clock.advance(1000);
  scene.view(3);
  await settle();
  // View 3 is only in memory: writing now would have replaced the two unread ones.
  expect(JSON.parse(scene.stored.get('guest') ?? '').items).toHaveLength(2);
  scene.readable = true;
  await scene.clock.advance(1000);
  // Storing this view reads the vault first, so the old two join 3 and 4 before the text is
  // written.
  scene.view(4);
  await settle();
  expect(scene.shown).toEqual([4, 3, 2, 1]);
  scene.start();
  await scene.history.initialize();
  expect(scene.shown).toEqual([4, 3, 2, 1]);
});

test('a stored list that says nothing is written over', async () => {
  // Reading succeeds here and only the text is broken, which counts as an empty list; a failed
  // read would have held the writing back.
  scene.stored.set('guest', '{"items": [');
  await scene.history.initialize();
  scene.view(1);
  await settle();
  expect(JSON.parse(scene.stored.get('guest') ?? '').items).toHaveLength(1);
});

test('views follow the account; a guest’s stay on the device', async () => {
  scene.view(1);
  scene.account = new Map([
    [50, scene.clock.now() - 1],
    [40, 5],
  ]);
  scene.known.set(50, new Product(sampleProduct(50)));
  await scene.signIn();
  await settle();
  expect([scene.shown, scene.history.unknown]).toEqual([[50], [40]]);
  scene.view(2);
  scene.view(3);
  // View 3 started the wait of 450 ms anew, so both views go in one request, the newest first.
  await scene.clock.advance(449);
  expect(scene.takeSent()).toEqual([]);
  await scene.clock.advance(1);
  expect(scene.takeSent()).toEqual([[3, 2]]);
  expect([...scene.account.keys()]).toContain(3);
  expect(scene.shown).toEqual([3, 2, 50]);
  await scene.clock.advance(1);
  scene.view(50);
  expect(scene.shown).toEqual([50, 3, 2]);
  await scene.auth.logout();
  expect(scene.shown).toEqual([1]);
});

test('a view during the sending is sent right after it', async () => {
  await scene.signIn();
  await settle();
  const { answer } = scene;
  const gate = Promise.withResolvers<void>();
  scene.shop.on(path, async (request) => {
    const reply = answer(request);
    await gate.promise;
    return reply;
  });
  scene.view(1);
  scene.view(2);
  await scene.clock.advance(450);
  await scene.clock.advance(20_000);
  // Product 1 is in the request under way with its earlier time, so the new view must stay pending
  // when the answer comes.
  scene.view(1);
  // The clock stands still from here: the second request comes from the pass that finds a view
  // left, not from a timer.
  gate.resolve();
  await settle();
  expect(scene.takeSent()).toEqual([[2, 1], [1]]);
  expect(scene.account.get(1)).toBe(scene.clock.now());
});

test('unsent views wait for the shop, the foreground and the next run', async () => {
  await scene.signIn();
  await settle();
  scene.shop.online = false;
  scene.view(1);
  await scene.clock.advance(450);
  scene.shop.online = true;
  // Throws away the attempt that failed, so that what follows shows just the retry, twenty seconds
  // after it.
  scene.takeSent();
  await scene.clock.advance(19_999);
  expect(scene.takeSent()).toEqual([]);
  await scene.clock.advance(1);
  expect(scene.takeSent()).toEqual([[1]]);

  scene.history.foreground = false;
  scene.view(2);
  await scene.clock.advance(60_000);
  scene.history.foreground = true;
  scene.cloud = false;
  await scene.history.sync();
  // With the shop's histories switched off there is nothing to wait for, so the merge may go on
  // although view 2 is unsent.
  expect([scene.takeSent(), await scene.history.flushForMerge()]).toEqual([[], true]);
  scene.cloud = true;
  scene.restart();
  scene.start();
  await scene.signIn();
  await settle();
  expect(scene.takeSent()).toEqual([[2]]);
});

test.each([400, 413, 422, 500])('a shop that answers %i for a minute takes no view away', async (status) => {
  await scene.signIn();
  await settle();
  const { answer } = scene;
  scene.answer = () => ({ status });
  for (const id of [1, 2, 3]) scene.view(id);
  await scene.clock.advance(60_000);
  expect(scene.shown).toEqual([3, 2, 1]);
  scene.answer = answer;
  // A failed sending is tried again after twenty seconds, so one attempt falls within this time.
  await scene.clock.advance(20_000);
  expect([[...scene.account.keys()], scene.shown]).toEqual([
    [3, 2, 1],
    [3, 2, 1],
  ]);
});

test('unsent views of one account never reach the next, not even before its sign-in is told', async () => {
  await scene.signIn();
  await settle();
  scene.view(1);
  await scene.auth.acceptPhoneAuthentication(
    scene.session({ profile: scene.profile(8), session_id: 'session-two', access_token: 'token-two' }),
  );
  // The wait of view 1 would end now. Either the change of account has cancelled it, or the pass
  // finds that the owner is no longer the one signed in.
  await scene.clock.advance(450);
  expect(scene.takeSent()).toEqual([]);
});

test('an answer for a shopper who has left changes nothing', async () => {
  await scene.signIn();
  await settle();
  const held = scene.hold(path);
  scene.view(1);
  // Sends at once, without the 450 ms.
  const flushed = scene.history.flushForMerge();
  await held.asked;
  await scene.auth.logout();
  held.give({ items: [{ product_id: 9, viewed_at: instantText(scene.clock.now()) }] });
  // False because the account changed on the way, even though the guest's list, current by now,
  // has nothing pending.
  expect(await flushed).toBe(false);
  expect(scene.shown).toEqual([]);
  // The view stays stored under its own account, to be sent when that one signs in again.
  expect(JSON.parse(scene.stored.get('7') ?? '')).toMatchObject({ items: [], pending: [{ product_id: 1 }] });
});
