/*
 * Checks when `followNews` has a page renewed, with a small hub and a phone whose state the test
 * sets itself. Counters are raised and listeners notified by hand, while the fake clock decides
 * when the pause between two renewals is over.
 */
import { expect, test } from 'vitest';
import { ChangeNotifier, ValueNotifier } from '../../base/change-notifier.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { ApplicationState } from '../../platform/platform.ts';
import { ViewPlace } from '../../toolkit/pages/view-place.ts';
import { followNews } from './follow-news.ts';

class Hub extends ChangeNotifier {
  readonly clock = new FakeClock();
  /**
   * Uses `clock`, so that field has to be initialised before this one.
   */
  readonly auth = { accountRevision: 0, shopClock: this.clock };
  accountEventRevision = 0;
  inboxRevision = 0;
  messageRevision = 0;
  readonly catalogChangeCount = new ValueNotifier(0);
}

class Phone extends ValueNotifier<ApplicationState> {
  get state(): ApplicationState {
    return this.value;
  }
}

test('a page hears of what it shows, and once when it is seen again after a hundred news', async () => {
  const hub = new Hub();
  const phone = new Phone('resumed');
  const place = new ViewPlace({ application: phone });
  let renewals = 0;
  const stop = followNews(hub as unknown as Parameters<typeof followNews>[0], place, ['orders', 'catalog'], {
    renew: () => renewals++,
  });
  const tell = () => {
    for (let count = 0; count < 100; count++) {
      hub.auth.accountRevision++;
      hub.notifyListeners();
    }
  };
  // Messages are not among the kinds that are followed here, so the notice of the hub changes
  // nothing.
  hub.messageRevision++;
  hub.notifyListeners();
  expect(renewals).toBe(0);
  hub.catalogChangeCount.value++;
  expect(renewals).toBe(1);
  // Longer than the pause of one second, so that the next news is renewed at once again.
  await hub.clock.advance(5000);
  place.set({ offstage: true, still: false });
  tell();
  expect(renewals).toBe(1);
  place.set({ offstage: false, still: false });
  expect(renewals).toBe(2);
  await hub.clock.advance(5000);
  phone.value = 'paused';
  tell();
  phone.value = 'resumed';
  expect(renewals).toBe(3);
  // In a storm the first news are read at once, and the last ones, too.
  await hub.clock.advance(5000);
  // Two hundred news without any time between them: the first gives renewal 4 immediately, and the
  // rest share renewal 5 after the pause.
  tell();
  tell();
  expect(renewals).toBe(4);
  await hub.clock.advance(5000);
  expect(renewals).toBe(5);
  stop();
  tell();
  expect(renewals).toBe(5);
});
