/*
 * Drives `ExchangeViewState` through both sides of an exchange, with a clock, hub, device, camera
 * and phone that the tests steer. `open` builds such a scene, starts the state and lets it settle.
 * A test then changes a part of the scene, such as the next scanned code, and checks the stage,
 * the failure and what has been cleared. Time passes only when a test advances the clock.
 */
import { expect, test } from 'vitest';
import { deferred } from '../../../base/deferred.ts';
import { FakeClock, settle } from '../../../base/fake-clock.testing.ts';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import type { ExchangeBatch } from '../exchange-batch.ts';
import { codesUntil, ExchangeHub, sampleBatch, sampleProduct } from '../exchange-scene.testing.ts';
import { type ExchangeSource, exchangeSource, productLine } from '../exchange-source.ts';
import { ExchangeViewState } from './exchange-view-state.ts';

/**
 * Expected when the time runs out on a list already received; the other text is for a code or an
 * envelope that is refused.
 */
const timedOut = 'زمان تبادل به پایان رسید. با کد دریافت تازه‌ای شروع کنید.';
const incomplete = 'تبادل انجام نشد. کد ممکن است اشتباه یا منقضی شده باشد. با کد دریافت تازه‌ای شروع کنید.';

interface Options {
  readonly source?: ExchangeSource;
  readonly fromCart?: boolean;
  readonly owner?: string;
  readonly ownerExpiresAt?: number;
  /**
   * Counted from the clock's present moment; zero or less gives codes that are already over.
   */
  readonly lifeMs?: number;
}

async function open({ source, fromCart = false, owner, ownerExpiresAt, lifeMs = 150_000 }: Options = {}) {
  const clock = new FakeClock();
  const hub = new ExchangeHub();
  if (owner !== undefined) hub.signIn(owner);
  // The cart is filled before the state exists, so it agrees with the source until a test changes
  // it.
  for (const { productId, quantity } of fromCart ? (source?.lines ?? []) : []) {
    hub.putIntoCart(sampleProduct(productId), quantity);
  }
  const device = new TestDevice();
  // Both codes carry the same number, so by default they belong to one exchange.
  const { pairing, envelope } = codesUntil(clock.now() + lifeMs);
  // The camera reads these at each scan, so a test can swap them later; undefined is a scan that
  // found nothing.
  const seen = { pairing: pairing as string | undefined, envelope: envelope as string | undefined };
  const sealed: ExchangeBatch[] = [];
  // `seal` and `open` are looked up at the time of the call, so a test may replace them after the
  // state has started.
  const phone = { closes: 0, isClosed: false, seal: envelope, open: async () => sampleBatch };
  const result = deferred<undefined>();
  const state = new ExchangeViewState(
    {
      hub: hub.state,
      source,
      fromCart,
      owner,
      ownerExpiresAt,
      exchange: {
        createPairing: async () => pairing,
        seal: async (_, batch) => {
          sealed.push(batch);
          return phone.seal;
        },
        open: () => phone.open(),
      },
      close: async () => void phone.closes++,
    },
    {
      camera: {
        prepare: async () => true,
        scanPairing: async () => seen.pairing,
        scanEnvelope: async () => seen.envelope,
      },
      device,
      route: {
        result: result.promise,
        // Closing settles the route's result as well. A test that resolves `result` itself acts
        // out going back, without this call.
        close: () => {
          phone.isClosed = true;
          result.resolve(undefined);
          return true;
        },
      },
      clock,
    },
  );
  state.start();
  // The promises begun by the start have to settle before a test reads the first stage.
  await settle();
  return { state, clock, hub, device, phone, seen, sealed, pairing, envelope, result };
}

const products = (count: number, sku = 'S') =>
  exchangeSource(
    'products',
    Array.from({ length: count }, (_, at) => productLine(sampleProduct(at + 1, `${sku}${at + 1}`), 1)),
  );
const tick = (state: ExchangeViewState, count: number) => {
  for (const line of state.lines.slice(0, count)) state.toggle(line);
};

test('a sender shows what is ticked to the receiver that was scanned', async () => {
  const { state, sealed, envelope, seen, pairing } = await open({ source: products(3) });
  expect([state.stage, state.deadline]).toEqual(['choose', undefined]);
  tick(state, 3);
  // A second toggle unticks the row, which leaves products 1 and 3.
  state.toggle(state.lines[1] as (typeof state.lines)[0]);
  // A scan that finds nothing must keep the stage and the ticks, so that the sender can simply try
  // again.
  seen.pairing = undefined;
  await state.scanPeer();
  expect([state.stage, state.busy, state.selected.size]).toEqual(['choose', false, 2]);
  seen.pairing = pairing;
  await state.scanPeer();
  expect([state.stage, state.lines.map(({ productId }) => productId)]).toEqual(['review', [1, 3]]);
  await state.approve();
  // Sealed once, with the ticked rows alone; after that the state holds only the envelope to show.
  expect(sealed.map(({ lines }) => lines.length)).toEqual([2]);
  expect([state.stage, state.qr, state.lines, state.batch]).toEqual(['reply', envelope, [], undefined]);
});

test('a received list is only shown, and gone when its time is over', async () => {
  const { state, clock, phone, pairing } = await open();
  expect([state.stage, state.qr]).toEqual(['pairing', pairing]);
  await state.scanReply();
  // Once the list is opened the phone's exchange is closed, though the list itself stays until the
  // code's time is over.
  expect([state.stage, state.qr, state.batch, phone.closes]).toEqual(['preview', undefined, sampleBatch, 1]);
  state.accept();
  expect(state.stage).toBe('receipt');
  // 149 of the 150 seconds leave the receipt standing; the last one takes it away.
  await clock.advance(149_000);
  expect(state.stage).toBe('receipt');
  await clock.advance(1000);
  expect([state.stage, state.failure, state.batch]).toEqual(['failed', timedOut, undefined]);
  // A failed exchange can't be revived by another scan, and no timer is left running.
  await state.scanReply();
  expect([state.stage, clock.pending]).toEqual(['failed', 0]);
});

// The first code lives longer than the state accepts, the others are over already. The ticks are
// dropped and the phone's exchange is closed, but the page stays open to show the failure.
test.each([181_000, 0, -5000])('a code that lives %d ms is none of this moment', async (lifeMs) => {
  const { state, phone } = await open({ source: products(1), lifeMs });
  tick(state, 1);
  await state.scanPeer();
  expect([state.stage, state.failure, state.selected.size]).toEqual(['failed', incomplete, 0]);
  expect([state.busy, phone.closes > 0, phone.isClosed]).toEqual([false, true, false]);
});

test('an envelope of another exchange is not shown', async () => {
  const { state, clock, phone } = await open({ source: products(1) });
  tick(state, 1);
  await state.scanPeer();
  // It ends after 100 seconds instead of 150, so its number differs from the pairing code's
  // although its form is valid.
  phone.seal = codesUntil(clock.now() + 100_000).envelope;
  await state.approve();
  expect([state.stage, state.failure, state.qr]).toEqual(['failed', incomplete, undefined]);
});

test('twenty rows can be ticked, as far as they fit into one code', async () => {
  const { state } = await open({ source: products(21) });
  // The 21st tick has no effect, as a batch holds at most 20 lines.
  tick(state, 21);
  expect(state.selected.size).toBe(20);
  const [first, last] = [state.lines[0], state.lines[20]] as [
    (typeof state.lines)[0],
    (typeof state.lines)[0],
  ];
  // With all places taken, a ticked row can still be unticked, but no other can join until one is
  // free.
  expect([state.mayToggle(first), state.mayToggle(last)]).toEqual([true, false]);
  state.toggle(first);
  expect(state.mayToggle(last)).toBe(true);

  // "products", then 8 + 20 × 46 = 928 letters; two more are the most.
  const long = (more: string) =>
    exchangeSource(
      'products',
      Array.from({ length: 20 }, (_, at) =>
        productLine(sampleProduct(1_000_000_000 + at, 'A'.repeat(32)), at === 0 ? Number(`1${more}`) : 1),
      ),
    );
  // A quantity of 100 adds two letters and makes 930, which still fits; 1000 makes 931, one too
  // many.
  for (const [more, isTooLarge] of [
    ['00', false],
    ['000', true],
  ] as const) {
    const { state: full } = await open({ source: long(more) });
    tick(full, 20);
    expect(full.tooLarge).toBe(isTooLarge);
  }
});

type Scene = Awaited<ReturnType<typeof open>>;

// Each case has its name, the scene it starts from and the event that must end it.
test.each<[string, Options, (scene: Scene) => unknown]>([
  ['signing in', {}, ({ hub }) => hub.signIn('one')],
  ['signing out', { owner: 'one' }, ({ hub }) => hub.signIn(undefined)],
  ['another session', { owner: 'one' }, ({ hub }) => hub.signIn('two')],
  [
    'the end of the session',
    { owner: 'one', ownerExpiresAt: new FakeClock().now() + 20_000 },
    ({ clock }) => clock.advance(20_000),
  ],
  [
    'another quantity in the cart',
    { source: products(2), fromCart: true },
    ({ hub }) => hub.putIntoCart(sampleProduct(2), 5),
  ],
  [
    'the background',
    {},
    ({ device }) => {
      device.state = 'hidden';
    },
  ],
])('%s closes the page', async (_, options, happen) => {
  const scene = await open(options);
  const { state, phone } = scene;
  // The page is still open here, so what closes it below is the event.
  expect([state.left, phone.isClosed]).toEqual([false, false]);
  // Some events return a promise and others nothing; awaiting suits both.
  await happen(scene);
  await settle();
  expect([state.left, state.qr, phone.isClosed, phone.closes > 0]).toEqual([true, undefined, true, true]);
});

test('what does not concern the exchange leaves it alone', async () => {
  const { state, hub, device } = await open({ source: products(1), fromCart: true });
  // Product 7 is not among the offered rows, so its quantity has no bearing on them.
  hub.putIntoCart(sampleProduct(7), 2);
  // Unlike `hidden`, this state does not close the page.
  device.state = 'inactive';
  await settle();
  expect(state.left).toBe(false);
});

test('an answer that comes after the page was left changes nothing', async () => {
  const { state, phone, result } = await open();
  const answer = deferred<ExchangeBatch>();
  phone.open = () => answer.promise;
  // Not awaited yet: the scan has to hang on the unanswered opening while the page is left.
  const scanned = state.scanReply();
  await settle();
  expect(state.busy).toBe(true);
  result.resolve(undefined); // back
  await settle();
  answer.resolve(sampleBatch);
  await scanned;
  // The late answer is dropped: neither the stage nor the batch takes it up.
  expect([state.stage, state.batch, state.left]).toEqual(['pairing', undefined, true]);
});
