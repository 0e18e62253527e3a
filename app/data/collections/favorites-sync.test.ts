/*
 * Runs FavoritesSync against a scripted shop, a fake clock and a fake disk, and compares what the
 * shopper sees with what the shop holds and what was sent. The scene plays both sides: its answer
 * method keeps the account's list under a revision, and its switches make the disk slow or full
 * and the shop unavailable for favourites. Tests start signed in with 1 and 2 confirmed and an
 * empty request log. From there a change needs the clock moved by 700 ms before it is sent, while
 * passes asked for directly need only settle.
 */
import { beforeEach, expect, test } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import { PortPreferences } from '../../platform/port-stores.ts';
import type { ScriptedAnswer, ScriptedRequest } from '../scripted-shop.testing.ts';
import { FavoritesSync } from './favorites-sync.ts';

const path = '/app-api/account/favorites';

/** A phone, and an account whose favourites the shop keeps in their order. */
class FavoritesScene extends AuthScene {
  stored = new Map<string, string | boolean>();
  disk = true;
  writes = 0;
  /** How long the disk takes. */
  writing = Promise.resolve();
  cloud = true;
  /** What the account holds, and how often it was written. */
  items = [1, 2];
  revision = 0;
  readonly confirmed: number[][] = [];
  /** How long the products of the favourites take to load. */
  loading = Promise.resolve();
  /**
   * Made once for a scene, so a later start reads what an earlier one stored, as the next run of
   * the app would. The entry for account 9 marks the old favourites as already taken in there.
   */
  readonly preferences = new PortPreferences(
    {
      set: async ({ key, value }) => {
        this.writes++;
        await this.writing;
        if (!this.disk) throw new Error('disk full');
        this.stored.set(key, value as string);
      },
      remove: async () => undefined,
    },
    [['favorites.merged:9', true]],
  );
  favorites = this.start();

  start(): FavoritesSync {
    // Looks up the answer anew for each request. That lets a test replace it at any time, and it
    // has to be so here, because this runs before the answer field is set.
    this.shop.on(path, (request) => this.answer(request));
    this.favorites = new FavoritesSync({
      auth: this.auth,
      clock: this.clock,
      preferences: this.preferences,
      formerFavorites: new Set([30, 40, -1]),
      enabled: () => this.cloud,
      notify: () => undefined,
      confirmed: (ids) => {
        this.confirmed.push([...ids]);
        return this.loading;
      },
    });
    const { favorites } = this;
    // Bound to this instance and not to the field, so an earlier one goes on following the account
    // after another start.
    this.auth.addListener(() => favorites.accountChanged());
    return favorites;
  }

  answer = ({ method, body }: ScriptedRequest): ScriptedAnswer => {
    if (method === 'PUT') {
      const { items, base_revision: base } = JSON.parse(body);
      // A change based on an older revision is turned down and leaves the list alone, which makes
      // the client read again before its second attempt.
      if (base !== this.revision) return { status: 409 };
      this.items = items;
      this.revision++;
    }
    return { body: { items: [...this.items], revision: this.revision } };
  };

  set(id: number, isOn: boolean): void {
    this.favorites.changed(id, isOn);
  }

  /**
   * Empties the whole log, reads included, so each call gives only the lists sent since the one
   * before.
   */
  takeWrites(): number[][] {
    return this.shop.requests
      .splice(0)
      .filter(({ method }) => method === 'PUT')
      .map(({ body }) => JSON.parse(body).items);
  }

  get shown(): number[] {
    return [...this.favorites.favoriteIds];
  }
}

let scene: FavoritesScene;
beforeEach(async () => {
  scene = new FavoritesScene();
  await scene.signIn();
  await settle();
  scene.takeWrites();
});

test('the favourites are read whenever the shopper is known, also while a pass for nobody is just ending', async () => {
  await scene.signIn();
  for (let steps = 0; steps < 6; steps++) {
    const favorites = scene.start();
    void favorites.sync();
    // Lets the pass for nobody advance by a different number of microtasks in each round, so that
    // the account turns up at different points of its ending. A request lost there would leave the
    // stored list of the round before on show.
    for (let step = 0; step < steps; step++) await Promise.resolve();
    scene.items = [steps + 1];
    favorites.accountChanged();
    await settle();
    expect(scene.shown).toEqual([steps + 1]);
  }
});

test('an account that is asked for the first time has not none, but none yet, and is asked until it answers', async () => {
  const fresh = new FavoritesScene();
  const awaited: boolean[] = [];
  const note = () => awaited.push(fresh.favorites.awaited);
  fresh.shop.on(path, () => {
    note();
    return { status: 503 };
  });
  await fresh.signIn();
  await settle();
  // The question at sign-in and the one after 3000 ms each note the state, and the look by hand
  // makes three. The next wait is doubled, hence the 6000 below.
  await fresh.clock.advance(3000);
  note();
  fresh.shop.on(path, (request) => fresh.answer(request));
  await fresh.clock.advance(6000);
  expect([awaited, fresh.favorites.awaited, fresh.shown]).toEqual([[true, true, true], false, [1, 2]]);
  // The next run knows them from the start.
  const next = fresh.start();
  // Called by hand because this instance was not there for the sign-in. The record stored at the
  // first confirmation is what ends the waiting.
  next.accountChanged();
  expect([next.awaited, fresh.shown]).toEqual([false, [1, 2]]);
});

test('changes go together, once, and only when the account does not have them yet', async () => {
  expect(scene.shown).toEqual([1, 2]);
  scene.set(5, true);
  scene.set(1, false);
  expect(scene.favorites.saveState(5)).toBe('saving');
  // Each change starts the 700 ms again, so two made at the same moment leave as one list.
  await scene.clock.advance(699);
  expect(scene.takeWrites()).toEqual([]);
  await scene.clock.advance(1);
  expect(scene.takeWrites()).toEqual([[2, 5]]);
  expect([scene.shown, scene.favorites.saveState(5)]).toEqual([[2, 5], 'idle']);
  expect(scene.confirmed.at(-1)).toEqual([2, 5]);
  // Another device has already added 6. The pass then finds nothing to alter, sends no PUT, and
  // the revision stays as it is.
  scene.items.push(6);
  const revision = ++scene.revision;
  scene.set(6, true);
  await scene.clock.advance(700);
  expect([scene.revision, scene.shown]).toEqual([revision, [2, 5, 6]]);
});

test('a change is made on the list as it is now, also when the shop counts no revisions', async () => {
  // Without a revision in the answer the client sends an empty base. What keeps 9 is that it reads
  // the list right before each write.
  scene.answer = ({ method, body }) => {
    if (method === 'PUT') scene.items = JSON.parse(body).items;
    return { body: { items: [...scene.items] } };
  };
  scene.items.push(9); // on another phone, of which nobody has told
  scene.set(5, true);
  await scene.clock.advance(700);
  expect([scene.items, scene.shown]).toEqual([
    [1, 2, 9, 5],
    [1, 2, 9, 5],
  ]);
});

test.each([400, 413, 422, 500])(
  'a shop that answers %i for a minute changes no favourite',
  async (status) => {
    const { answer } = scene;
    scene.answer = (request) => (request.method === 'PUT' ? { status } : answer(request));
    for (const id of [5, 6]) scene.set(id, true);
    scene.set(2, false);
    // Attempts fall at 0.7, 3.7, 9.7, 21.7 and 45.7 seconds. The next is due at 93.7, which the
    // further 48 seconds reach.
    await scene.clock.advance(60_000);
    expect([scene.shown, scene.items, scene.favorites.saveState(2)]).toEqual([[1, 5, 6], [1, 2], 'queued']);
    scene.answer = answer;
    await scene.clock.advance(48_000);
    expect([scene.shown, scene.items, scene.favorites.saveState(2)]).toEqual([[1, 5, 6], [1, 5, 6], 'idle']);
  },
);

test('whoever takes back the one favourite that the shop never takes has all others saved', async () => {
  const { answer } = scene;
  // All pending changes travel in one list, so a single refused id holds back 5 and 6 as well.
  scene.answer = (request) => (request.body.includes('66') ? { status: 422 } : answer(request));
  for (const id of [5, 66, 6]) scene.set(id, true);
  await scene.clock.advance(10_000);
  expect(scene.items).toEqual([1, 2]);
  scene.set(66, false);
  // The new change replaces the long wait of the back-off with the short one, and the list is sent
  // without 66.
  await scene.clock.advance(700);
  expect([scene.items, scene.shown]).toEqual([
    [1, 2, 5, 6],
    [1, 2, 5, 6],
  ]);
});

test('what another device changed stays when this one writes', async () => {
  const { answer } = scene;
  // How many of the coming PUTs another device gets ahead of, each time with a new id and a higher
  // revision.
  let overtaken = 0;
  let other = 50;
  scene.answer = (request) => {
    if (request.method === 'PUT' && overtaken-- > 0) {
      scene.items = [...scene.items, other++];
      scene.revision++;
    }
    return answer(request);
  };
  overtaken = 1;
  scene.set(5, true);
  await scene.clock.advance(700);
  expect(scene.shown).toEqual([1, 2, 50, 5]);

  // Both attempts of one pass are overtaken, so the pass fails and the change waits for the
  // back-off, which starts at 3000 ms again after the last success.
  overtaken = 2;
  scene.set(6, true);
  await scene.clock.advance(700);
  expect([scene.shown.includes(6), scene.favorites.saveState(6)]).toEqual([true, 'queued']);
  await scene.clock.advance(3000);
  expect(scene.items).toEqual([1, 2, 50, 5, 51, 52, 6]);
  expect(scene.favorites.saveState(6)).toBe('idle');
});

/** From now on the shop keeps its answers to changes, until the returned function is called. */
function holdWrites(): () => void {
  const { answer } = scene;
  const gate = Promise.withResolvers<void>();
  scene.shop.on(path, async (request) => {
    // Answered before the gate: the shop already holds the change while the phone still waits to
    // hear of it.
    const reply = answer(request);
    if (request.method === 'PUT') await gate.promise;
    return reply;
  });
  return gate.resolve;
}

test('a favourite that is taken back while it is being saved is taken back on the account too', async () => {
  const answerWrites = holdWrites();
  scene.set(5, true);
  await scene.clock.advance(700);
  // The answer confirms 5 as on, but the pending change now says off, so it is kept and a second
  // pass sends it at once, without the clock moving.
  scene.set(5, false);
  answerWrites();
  await settle();
  expect(scene.takeWrites()).toEqual([
    [1, 2, 5],
    [1, 2],
  ]);
  expect([scene.items, scene.shown]).toEqual([
    [1, 2],
    [1, 2],
  ]);
});

test('the second of two quick hearts stays while the first is being saved', async () => {
  const answerWrites = holdWrites();
  scene.set(5, true);
  await scene.clock.advance(700);
  scene.set(6, true);
  answerWrites();
  await settle();
  // The first confirmation brings only 1, 2, 5, and the pending 6 is laid over it. Without that
  // the second heart would go out until its own pass ended.
  expect(scene.confirmed.slice(-2)).toEqual([
    [1, 2, 5, 6],
    [1, 2, 5, 6],
  ]);
});

test('a change does not wait for the products of the other favourites', async () => {
  // Never resolves. A pass that waited for it would not end, and the change below could not be
  // sent.
  scene.loading = new Promise(() => undefined);
  scene.favorites.invalidate();
  await settle();
  scene.set(5, true);
  await scene.clock.advance(700);
  expect(scene.items).toEqual([1, 2, 5]);
});

test('failures wait longer each time, and nothing is sent from the background', async () => {
  scene.shop.online = false;
  scene.set(5, true);
  await scene.clock.advance(700);
  // The wait doubles from 3000 ms and stays at 48 seconds. Stopping one millisecond short shows
  // that nothing is sent early.
  for (const wait of [3000, 6000, 12_000, 24_000, 48_000, 48_000]) {
    scene.shop.requests.length = 0;
    await scene.clock.advance(wait - 1);
    expect(scene.shop.requests).toHaveLength(0);
    await scene.clock.advance(1);
    expect(scene.shop.requests).not.toHaveLength(0);
  }
  scene.favorites.foreground = false;
  scene.shop.online = true;
  await scene.clock.advance(100_000);
  expect([scene.items, scene.favorites.saveState(5)]).toEqual([[1, 2], 'queued']);
  scene.favorites.foreground = true;
  // The timer ran out in the background, where a pass ends at once and sets no new one, so
  // returning needs a request of its own.
  scene.favorites.invalidate();
  await settle();
  expect(scene.items).toEqual([1, 2, 5]);
});

test('a question under way goes on in the background: a merge waits for it, and later news are not lost', async () => {
  const answerWrites = holdWrites();
  scene.set(5, true);
  await scene.clock.advance(700);
  scene.favorites.foreground = false;
  const isFlushed = scene.favorites.flushForMerge();
  // The held answer was copied before this, so 6 can come only from the later pass that the
  // invalidation asks for.
  scene.items.push(6);
  scene.favorites.invalidate();
  await settle();
  // Set before the answer is let go, because a pass checks this when it begins and the later one
  // would otherwise do nothing.
  scene.favorites.foreground = true;
  answerWrites();
  expect(await isFlushed).toBe(true);
  expect(scene.shown).toEqual([1, 2, 5, 6]);
});

test('an answer that does not hold the change confirms nothing', async () => {
  // The PUT succeeds but its list lacks 5. Making the change on that list would alter it, so it
  // counts as a failure.
  scene.shop.on(path, { body: { items: [1, 2], revision: 1 } });
  scene.set(5, true);
  await scene.clock.advance(700);
  expect([scene.shown, scene.favorites.saveState(5)]).toEqual([[1, 2, 5], 'queued']);
  // An answer without a list is an error too, and not an account with no favourites.
  scene.shop.on(path, { body: {} });
  await scene.clock.advance(3000);
  expect(scene.shown).toEqual([1, 2, 5]);
});

test('unsent changes outlive the run in the order in which they were made', async () => {
  scene.shop.online = false;
  for (const [id, isOn] of [
    [900, true],
    [5, true],
    [2, false],
  ] as const)
    scene.set(id, isOn);
  await settle();
  // Compared as text, since the order matters: a plain JavaScript object would put the key 5
  // before 900.
  expect(scene.stored.get('favorites.account:7')).toContain(
    '{"items":[1,900,5],"changes":{"900":true,"5":true,"2":false},"legacy_consent":false',
  );
  scene.restart();
  scene.start();
  scene.shop.online = true;
  await scene.signIn();
  expect(scene.shown).toEqual([1, 900, 5]);
  await settle();
  expect(scene.takeWrites()).toEqual([[1, 900, 5]]);
});

test('each account has its own favourites, and a late answer for the former one changes nothing', async () => {
  const held = scene.hold(path);
  scene.favorites.invalidate();
  await held.asked;
  scene.shop.on(path, { body: { items: [70], revision: 1 } });
  await scene.signIn({ profile: scene.profile(8), session_id: 'session-two', access_token: 'token-two' });
  expect(scene.shown).toEqual([]);
  // Belongs to account 7, whose generation has ended. It is dropped, and a new pass asks for the
  // favourites of account 8.
  held.give({ items: [1, 2, 3], revision: 0 });
  await settle();
  expect(scene.shown).toEqual([70]);
  await scene.auth.logout();
  expect(scene.shown).toEqual([]);
  scene.set(5, true);
  expect(scene.shown).toEqual([]);
});

test('unsent changes of one account never reach the next, not even before its sign-in is told', async () => {
  scene.shop.online = false;
  scene.set(5, true);
  await settle();
  scene.shop.online = true;
  await scene.auth.acceptPhoneAuthentication(
    scene.session({ profile: scene.profile(8), session_id: 'session-two', access_token: 'token-two' }),
  );
  // Even if the sync still names 7 as its owner here, the session speaks for 8, and a pass sends
  // nothing while the two differ.
  await scene.clock.advance(700);
  expect([scene.takeWrites(), scene.items]).toEqual([[], [1, 2]]);
});

test('whoever leaves right after a tap finds it again, and many taps are one write', async () => {
  scene.writes = 0;
  // The first write to run takes the newest record, which has all 50 taps. The saves behind it
  // find the same text stored and write nothing.
  for (let id = 100; id < 150; id++) scene.set(id, true);
  // The page ends with the present task, and with what that has set off.
  for (let step = 0; step < 10; step++) await Promise.resolve();
  expect(scene.writes).toBe(1);
  scene.restart();
  scene.start();
  await scene.signIn();
  expect(scene.shown).toHaveLength(52);
});

test('changes that wait for the disk while another account signs in are not sent in its name', async () => {
  const writing = Promise.withResolvers<void>();
  scene.writing = writing.promise;
  scene.set(5, true);
  await scene.clock.advance(700);
  await scene.auth.acceptPhoneAuthentication(
    scene.session({ profile: scene.profile(8), session_id: 'session-two', access_token: 'token-two' }),
  );
  // The pass has waited for the disk. It checks the account once more before its first request and
  // stops, while the record goes under the key of account 7.
  writing.resolve();
  await settle();
  expect([scene.takeWrites(), scene.items]).toEqual([[], [1, 2]]);
  expect(scene.stored.get('favorites.account:7')).toContain('"changes":{"5":true}');
});

test('an account takes in the old favourites of the device once', async () => {
  // Two and not three, because -1 is no valid id and is filtered out.
  expect(scene.favorites.legacyFavoriteCount).toBe(2);
  scene.cloud = false;
  expect(await scene.favorites.importLegacyFavorites()).toBe(false);
  scene.cloud = true;
  expect(await scene.favorites.importLegacyFavorites()).toBe(true);
  expect([scene.items, scene.favorites.legacyFavoriteCount]).toEqual([[1, 2, 30, 40], 0]);
  scene.takeWrites();
  // With nothing left to take in, this is true at once and asks the shop nothing.
  expect(await scene.favorites.importLegacyFavorites()).toBe(true);
  expect(scene.takeWrites()).toEqual([]);
  await scene.signIn({ profile: scene.profile(9), session_id: 'session-two' });
  expect(scene.favorites.legacyFavoriteCount).toBe(0);
});

test('a phone without room still shows what the account holds', async () => {
  // With no change pending, a pass does not wait for the disk, and the failed write after a
  // confirmation is swallowed.
  scene.disk = false;
  for (const items of [[1, 2, 3], [3]]) {
    scene.items = items;
    scene.favorites.invalidate();
    await settle();
    expect([scene.shown, scene.confirmed.at(-1)]).toEqual([items, items]);
  }
});

test('a change that the phone could not store is stored before it is sent, and told before a merge', async () => {
  scene.disk = false;
  scene.set(5, true);
  // The write made by the change has failed, and the merge tries it once more. That second failure
  // reaches the caller.
  await expect(scene.favorites.flushForMerge()).rejects.toThrow('not_acknowledged');
  await scene.clock.advance(700);
  expect(scene.items).toEqual([1, 2]);
  scene.disk = true;
  // The pass at 700 ms failed on the disk before asking the shop, so its retry comes after the
  // first wait of 3000 ms.
  await scene.clock.advance(3000);
  expect(scene.items).toEqual([1, 2, 5]);
  scene.disk = false;
  scene.set(6, true);
  await settle();
  scene.disk = true;
  // The second try at storing succeeds now, and the change is sent without waiting for the 700 ms.
  expect(await scene.favorites.flushForMerge()).toBe(true);
  expect(scene.items).toEqual([1, 2, 5, 6]);
});
