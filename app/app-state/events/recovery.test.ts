/*
 * Checks `Recovery` on a fake clock, so that its pauses can be told to the second. Most tests
 * build it from two notifiers and a small hub object and let it keep pages that stay cut off while
 * their shop is closed; the last runs it inside a whole `HubScene`. The test starts a page's first
 * read itself, and the count of readings shows what `Recovery` adds.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ChangeNotifier, ValueNotifier } from '../../base/change-notifier.ts';
import { ConnectionError } from '../../base/errors.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import { StoreException } from '../../data/store-exception.ts';
import { ViewPlace } from '../../toolkit/pages/view-place.ts';
import { whileSeen } from '../../toolkit/pages/while-seen.ts';
import { HubScene } from '../hub-scene.testing.ts';
import { Recovery } from './recovery.ts';

// With 0 the factor `1 - Math.random() / 3` is 1, and the pauses keep their full length: 3 s, 6 s,
// then 8 s. `void` matters because Vitest runs a function returned from `beforeEach` as cleanup,
// and the spy is a function.
beforeEach(() => void vi.spyOn(Math, 'random').mockReturnValue(0));

function scene() {
  const clock = new FakeClock();
  const reconnects = new ValueNotifier(0);
  const reached = new ValueNotifier(true);
  const hub = { clock, foreground: true };
  return { clock, reconnects, reached, hub, recovery: new Recovery(hub, { reconnects, reached }) };
}

/** Can be read as soon as `shop.isOpen`. */
class Page extends ChangeNotifier {
  isCutOff = false;
  readings = 0;
  private readonly _shop: { isOpen: boolean };

  constructor(shop: { isOpen: boolean }) {
    super();
    this._shop = shop;
  }

  async heal(): Promise<void> {
    // Counted before the `await`, so a read that has begun shows at once, without its answer.
    this.readings++;
    await Promise.resolve();
    this.isCutOff = !this._shop.isOpen;
    this.notifyListeners();
  }
}

test('what failed is read again when the line is back, when the shopper returns or comes back to it', async () => {
  const { reconnects, reached, hub, recovery } = scene();
  const page = new Page({ isOpen: false });
  const leave = recovery.keep(page);
  await page.heal();
  const readings: number[] = [];
  const after = async (happen: () => void) => {
    happen();
    await settle();
    readings.push(page.readings);
  };
  await after(() => reconnects.value++);
  await after(() => (reached.value = false));
  await after(() => (reached.value = true));
  hub.foreground = false;
  await after(() => recovery.tryNow());
  hub.foreground = true;
  await after(() => recovery.tryNow());
  leave();
  await after(() => recovery.tryNow());
  await after(() => recovery.keep(page));
  // The test's own read was the first. Reconnecting makes 2, losing the shop adds nothing,
  // reaching it again makes 3; the background stays at 3, the foreground gives 4. After `leave`
  // the queue is empty, and the new `keep` finds the page cut off and reads a fifth time.
  expect(readings).toEqual([2, 2, 3, 3, 4, 4, 5]);
});

test('a busy shop is asked at longer and longer intervals, and by nobody who is away', async () => {
  const { clock, hub, recovery } = scene();
  const page = new Page({ isOpen: false });
  recovery.keep(page);
  await page.heal();
  const asked: number[] = [];
  page.addListener(() => asked.push(clock.monotonic() / 1000));
  await clock.advance(60_000);
  expect(asked).toEqual([3, 9, 17, 25, 33, 41, 49, 57]);
  // The pauses added up to 3, 3 + 6 = 9, 9 + 8 = 17 and so on. The timer due at 65 s still fires,
  // but `_try` returns before it sets another.
  hub.foreground = false;
  await clock.advance(600_000);
  expect(asked).toHaveLength(8);
});

test('one whose answer does not come holds up nobody', async () => {
  const { clock, recovery } = scene();
  const shop = { isOpen: false };
  const [hanging, page] = [new Page(shop), new Page(shop)];
  for (const data of [hanging, page]) {
    recovery.keep(data);
    await data.heal();
  }
  shop.isOpen = true;
  // First in the queue, so the try at 3 s goes to this one and stays under way. The timer set
  // beside it fires at 9 s, skips it and gives `page` its turn.
  hanging.heal = () => new Promise(() => undefined);
  await clock.advance(10_000);
  expect(page.isCutOff).toBe(false);
});

test('a page that is cut off reads again until it has everything, and not after it has gone', async () => {
  const { clock, recovery } = scene();
  const shop = { isOpen: false };
  const [page, left] = [new Page(shop), new Page(shop)];
  recovery.keep(page);
  const leave = recovery.keep(left);
  await page.heal();
  await left.heal();
  leave();
  await clock.advance(10_000);
  expect([page.readings, left.readings]).toEqual([3, 1]);
  shop.isOpen = true;
  await clock.advance(600_000);
  expect([page.readings, page.isCutOff]).toEqual([4, false]);
});

test('a page that nobody sees asks for nothing, and reads at once when it is seen again', async () => {
  const { clock, recovery } = scene();
  const page = new Page({ isOpen: false });
  const place = new ViewPlace();
  whileSeen(place, () => recovery.keep(page));
  await page.heal();
  place.set({ offstage: true, still: false });
  await clock.advance(60_000);
  expect(page.readings).toBe(1);
  place.set({ offstage: false, still: false });
  // Nothing is awaited in between: `keep` finds the page cut off and calls its `heal` in the same
  // turn.
  expect(page.readings).toBe(2);
});

test('of ten pages one asks the busy shop for all, and all are there within 10 s after that has time', async () => {
  const { clock, recovery } = scene();
  const shop = { isOpen: false };
  const pages = Array.from({ length: 10 }, () => new Page(shop));
  for (const page of pages) {
    recovery.keep(page);
    await page.heal();
    page.readings = 0;
  }
  const readings = () => pages.reduce((sum, page) => sum + page.readings, 0);
  await clock.advance(60_000);
  expect(readings()).toBe(8);
  shop.isOpen = true;
  await clock.advance(10_000);
  // 8 + 1 + 9: the try at 65 s comes through, and that has the nine others read without a pause.
  expect([readings(), pages.filter(({ isCutOff }) => isCutOff).length]).toEqual([18, 0]);
});

test.each([
  ['comes once the shop is there', [new ConnectionError('Offline'), new StoreException(503)], true, 3],
  ['is not asked for again when the shop has refused it', [new StoreException(404)], true, 1],
  ['nor when nobody waits for it any more', [new ConnectionError('Offline')], false, 1],
])('what a page can do without %s', async (_, failures, isWanted, readings) => {
  const { clock, recovery } = scene();
  const left = [...failures];
  const read = vi.fn(async () => {
    const failure = left.shift();
    if (failure) throw failure;
    return 'pins';
  });
  const outcome = recovery.insist(read, () => isWanted).catch(() => 'nothing');
  await clock.advance(60_000);
  // Three reads are those at 0, 3 and 9 s; a rejection ends it after the first.
  expect([await outcome, read.mock.calls.length]).toEqual([readings === 3 ? 'pins' : 'nothing', readings]);
});

test.each([2, 20, 300])('after %i s without a network everything is there within 10 s', async (seconds) => {
  const shop = new HubScene();
  Object.assign(shop.capabilities, { websocket: true });
  shop.endpoints.websocket = 'wss://zelvora.example/wordpress-ws';
  await shop.start();
  shop.sockets.at(-1)?.say({ event: 'connected', data: { cursor: 1, cursor_reset_required: false } });
  await shop.settle();
  shop.shop.online = false;
  shop.sockets.at(-1)?.break();
  const page = new Page({ isOpen: false });
  page.heal = async () => {
    page.isCutOff = await shop.state.repository.storeRates().then(
      () => false,
      () => true,
    );
  };
  await page.heal();
  // This page's `heal` notifies nobody, so `keep` has to follow the first read: it sees the page
  // cut off and reads, and `_heal` sets the timer for the next try.
  const leave = shop.state.recovery.keep(page);
  await shop.settle(seconds * 1000);
  shop.shop.online = true;
  await shop.settle(10_000);
  expect([page.isCutOff, shop.sockets.length]).toEqual([false, 2]);
  leave();
  await shop.dispose();
});
