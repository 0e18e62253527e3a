/*
 * Runs whole phones against a sample shop over real connections and checks that events arrive by
 * websocket, long polling or stream without being lost or applied twice. A phone's arrived list
 * shows what came by which road, and its heard list shows what was applied after duplicates were
 * dropped. The shop and the phones share one fake clock, so retries and pauses need an advance,
 * while network traffic takes real time and is awaited with until. Tests therefore alternate
 * between the two.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type SampleShop, startSampleShop } from '../../../sample-shop/server.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { Phone } from './phone-scene.testing.ts';

const number = '+989120000001';
/**
 * Events are published to this account and phones sign in with the number above, so the two must
 * belong together in the sample shop.
 */
const account = 101;
vi.setConfig({ testTimeout: 30_000 });
let clock: FakeClock;
let shop: SampleShop;
let phones: Phone[];

beforeEach(async () => {
  clock = new FakeClock();
  shop = await startSampleShop({ products: 40, clock });
  phones = [];
});
afterEach(async () => {
  // The phones go first, so that none is still connected to the shop when it closes.
  await Promise.all(phones.map((phone) => phone.dispose()));
  await shop.close();
});

/**
 * The phone is listed before it starts, so that afterEach disposes of it even when signing in
 * fails. Both lists are emptied in place once the websocket is up, which keeps start-up events out
 * of the expectations.
 */
async function newPhone(): Promise<Phone> {
  const phone = new Phone(shop, clock);
  phones.push(phone);
  await phone.run.start();
  await phone.signIn(number);
  await until(() => expect(phone.run.shopper.connected).toBe(true));
  phone.run.heard.length = 0;
  phone.run.arrived.length = 0;
  return phone;
}

/** Real connections take a moment. */
const until = (check: () => void) => vi.waitFor(check, { interval: 5, timeout: 30_000 });

/**
 * The event id is what lets a phone recognise the same event on another road, so separate events
 * in a test need separate ids.
 */
const publish = (kind: string, eventId: string) => shop.shop.events.publish(kind, {}, { account, eventId });

test('an event that comes on every road at once is applied once', async () => {
  const { run } = await newPhone();
  const { auth, account: questions } = run;
  // Polling is started by hand here, next to a websocket that is already connected, to have both
  // roads open at once.
  questions.start(auth.sessionIdentity ?? '');
  await until(() => expect(questions.live).toBe(true));
  // An answer that took no time on the fake clock is followed by a pause of 700 ms. Without this
  // step the next question would not be asked and the event would come by websocket only.
  await clock.advance(700);
  run.heard.length = 0;
  publish('order.updated', 'wp-panel:5');
  await until(() =>
    expect(run.arrived.filter((event) => event.startsWith('order')).toSorted()).toEqual([
      'order.updated by question',
      'order.updated by websocket',
    ]),
  );
  expect(run.heard).toEqual(['order.updated']);
});

test('nothing is lost and nothing comes twice when the websocket breaks in the middle', async () => {
  const { run } = await newPhone();
  const product = shop.examples.ordinary;
  publish('order.updated', 'wp-panel:1');
  await until(() => expect(run.heard).toEqual(['order.updated']));

  // The fault is planned before the sockets break, so that the attempts to reconnect already run
  // into it.
  shop.shop.faults.plan('/wordpress-ws', { kind: 'break' }, 2);
  shop.shop.sockets.breakAll();
  publish('ticket.updated', 'ticket:1'); // while nobody listens
  // Both must hold before the test goes on: the outage is known, and polling has had an answer and
  // stands in for the websocket.
  await until(() => expect([run.shopper.outageReported, run.account.live]).toEqual([true, true]));
  await until(() => expect(run.heard).toContain('everything'));
  run.heard.length = 0;
  // Lets the pause between two questions pass, so that the message can come by question.
  await clock.advance(700);
  publish('message.created', 'message:1');
  shop.shop.catalog.change(product, { stock: 2 });
  await until(() => expect(run.heard.toSorted()).toEqual(['message.created', `products ${product}`]));

  // These steps move the clock on by 23,400 ms in all, through the retries until the websocket is
  // back.
  for (const wait of [3800, 6800, 12_800]) await clock.advance(wait);
  await until(() => expect(run.shopper.connected).toBe(true));
  publish('order.updated', 'wp-panel:2');
  await until(() => expect(run.heard).toContain('order.updated'));
  // The websocket tells again what it missed: what came by question is known.
  expect(run.arrived).toContain('message.created by websocket');
  // The message arrived by both roads but may be applied once. The list was emptied during the
  // outage, so the ticket published before that counts here only if it is applied afterwards.
  expect(run.heard.filter((kind) => kind === 'message.created')).toHaveLength(1);
  expect(run.heard.filter((kind) => kind === 'ticket.updated')).toHaveLength(1);
});

test('favourites and viewed products follow the account to another phone, also to one that was off', async () => {
  // The awaits run one after the other, so the second phone starts when the first is connected.
  const [first, second] = [await newPhone(), await newPhone()];
  const { ordinary, variable, pinout } = shop.examples;
  const favorite = (phone: Phone, id: number, isOn: boolean) => phone.run.favorites.changed(id, isOn);
  favorite(first, ordinary, true);
  favorite(second, variable, true);
  first.run.history.viewed(await first.run.repository.product(ordinary));
  await clock.advance(700);
  // toSorted without a comparison orders numbers as text; that does no harm here, as both sides
  // are sorted the same way.
  const both = [ordinary, variable].toSorted();
  await until(() => {
    for (const { run } of phones) expect([...run.favorites.favoriteIds].toSorted()).toEqual(both);
    expect(second.run.history.unknown).toEqual([ordinary]);
  });

  // From here the second phone is off, and it has to learn of the next two changes when it starts
  // again.
  second.run.end();
  favorite(first, variable, false);
  first.run.history.viewed(await first.run.repository.product(pinout));
  await clock.advance(700);
  // Waits until the removal is saved, so that the shop already has it when the second phone comes
  // back.
  await until(() => expect(first.run.favorites.saveState(variable)).toBe('idle'));
  // A restart yields a new run, so the expectations below use its fields and not those of the run
  // that ended.
  const { heard, history, favorites, shopper } = await second.restart();
  await until(() => expect(heard).toEqual(expect.arrayContaining(['favorites.updated', 'history.updated'])));
  // The shop could tell what was missed, so nothing else was read again.
  expect([shopper.connected, heard.includes('everything')]).toEqual([true, false]);
  await until(() => expect([...favorites.favoriteIds]).toEqual([ordinary]));
  // The latest view comes first: pinout was viewed after ordinary.
  await until(() => expect(history.unknown).toEqual([pinout, ordinary]));
});

test('a phone that was off for too long is told to read everything again', async () => {
  const phone = await newPhone();
  publish('order.updated', 'wp-panel:1');
  await until(() => expect(phone.run.heard).toEqual(['order.updated'])); // now it knows how far it has listened
  phone.run.end();
  // Counting from 0 to 1000 inclusive publishes 1001 events, and the test relies on that being
  // more than the shop can tell again.
  for (let event = 0; event <= 1000; event++) shop.shop.events.publish('catalog.updated');
  const { heard } = await phone.restart();
  await until(() => expect(heard).toEqual(expect.arrayContaining(['everything', 'account.invalidated'])));
});

test('a phone that another one signs out hears nothing more of the account', async () => {
  const [first, second] = [await newPhone(), await newPhone()];
  await first.run.auth.logout({ sessionId: second.run.auth.sessionIdentity ?? '' });
  publish('order.updated', 'wp-panel:9');
  await until(() => expect(second.run.auth.signedIn).toBe(false));
  // The first phone hearing the order proves that the event went out, which gives the second one's
  // silence a meaning.
  await until(() => expect(first.run.heard).toEqual(['order.updated']));
  await clock.advance(3800);
  // The silence is checked only after the second phone has reconnected, so that anything told on
  // connecting would be seen too.
  await until(() => expect(second.run.shopper.connected).toBe(true));
  expect(second.run.heard).not.toContain('order.updated');
});

test('shoppers at the same product see each other, over the websocket and without it', async () => {
  const [first, second] = [await newPhone(), await newPhone()];
  const { ordinary } = shop.examples;
  const seen = ({ run }: Phone) => run.presence.counts?.total;
  // The spy still calls the real method and only adds a record that it was called.
  const told = vi.spyOn(first.run.presence, 'observe');
  first.run.presence.present(first, ordinary);
  await until(() => expect(seen(first)).toBe(1));
  await until(() => expect(told).toHaveBeenCalled()); // before the clock goes on: of equal times only the first counts
  await clock.advance(5);
  second.run.presence.present(second, ordinary);
  await until(() => expect([seen(first), seen(second)]).toEqual([2, 2]));
  // Nine breaks keep the websocket away for the rest of the test, so the last count has to come
  // over the stream.
  shop.shop.faults.plan('/wordpress-ws', { kind: 'break' }, 9);
  shop.shop.sockets.breakAll();
  await until(() => expect(first.run.heard).toContain('everything')); // the stream has begun
  // Gives the next count a later time than the one before it, as above.
  await clock.advance(5);
  second.run.presence.suspend(second);
  await until(() => expect(seen(first)).toBe(1));
});
