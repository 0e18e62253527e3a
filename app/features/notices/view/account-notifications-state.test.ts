/*
 * Tests the inbox state against a small hub in memory. The Inbox class is that hub and the record
 * of it at once: a test replaces its page function, session or connection between calls, then
 * compares the requests, the opened orders and the resulting list. Time is a fake clock, so waits
 * pass only when a test advances it.
 */
import { expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { Notice } from '../notice.ts';
import { AccountNotificationsState } from './account-notifications-state.ts';

/**
 * A listable notification; a number given as text allows more digits than a number holds exactly.
 */
const item = (number: number | string, changes: JsonObject = {}): JsonObject => ({
  event_id: `wp-panel:${number}`,
  kind: 'order.updated',
  title: `order ${number}`,
  body: '',
  order_id: 7,
  read: false,
  ...changes,
});

/**
 * Makes a new object each time, so the state has to match notices by event id and not by identity.
 */
const notice = (number: number, changes: JsonObject = {}) => new Notice(item(number, changes));

/** The hub as far as the page needs it; its inbox answers when the test says so. */
class Inbox {
  /**
   * The state remembers "sara" when it is constructed; assigning another name later plays a change
   * of account.
   */
  session: string | undefined = 'sara';
  badges = 0;
  isOnline = true;
  readonly asked: string[] = [];
  readonly opened: unknown[] = [];
  page: () => Promise<JsonObject> = async () => ({ items: [item(2), item(1)], unread_count: 2 });
  readonly clock = new FakeClock();
  readonly state: AccountNotificationsState;

  constructor() {
    const inbox = this;
    const auth = {
      hasAccount: true,
      // A getter, so that the state sees the session of the moment and not the one at
      // construction.
      get sessionIdentity() {
        return inbox.session;
      },
      request: async (method: string, _path: string, { body }: { body: JsonObject }) => {
        // Thrown before the request is recorded, so a failed post leaves no trace in asked.
        // Reading the inbox doesn't depend on this flag.
        if (!inbox.isOnline) throw new ConnectionError('offline');
        inbox.asked.push(`${method} ${String(body.event_id)}`);
        return {};
      },
    };
    const hub = Object.assign(this, {
      auth,
      capability: () => true,
      push: { refreshBadge: () => inbox.badges++ },
      readInbox: (path: string) => {
        inbox.asked.push(path.replace('/account/notifications', ''));
        return inbox.page();
      },
    });
    // Comes last, because the state's constructor already reads the session from auth.
    this.state = new AccountNotificationsState(
      hub as unknown as ConstructorParameters<typeof AccountNotificationsState>[0],
      async (...order) => void this.opened.push(order),
      this.clock,
    );
  }

  get titles(): unknown[] {
    return this.state.items.map(({ title }) => title);
  }
}

test('pages follow each other; a notice that comes again keeps its place', async () => {
  const inbox = new Inbox();
  // The first is of another kind and the second has no text as its title, so both are left out.
  // The third stays: listing sets no limit on the digits of an id.
  const odd = [
    item(8, { kind: 'notification.created' }),
    item(9, { title: 5 }),
    item('12345678901234567890'),
  ];
  inbox.page = async () => ({ items: [item(3), item(2), ...odd], unread_count: 2, next_before: 2 });
  await inbox.state.load();
  inbox.page = async () => ({
    items: [item(1), item(3, { title: 'new' })],
    unread_count: 1,
    next_before: null,
  });
  await inbox.state.load({ more: true });
  await inbox.state.load({ more: true });
  // Notice 3 came again on the second page and took the new title at its old place. The third load
  // asked for nothing, since next_before was null.
  expect(inbox.titles).toEqual(['new', 'order 2', 'order 12345678901234567890', 'order 1']);
  expect(inbox.asked).toEqual(['?limit=30', '?limit=30&before=2']);
  // Without unread_count the page is refused as a whole, and the four notices stay beside the
  // error.
  inbox.page = async () => ({ items: [] });
  await inbox.state.load();
  expect([inbox.state.error, inbox.titles.length]).toEqual(['دریافت اعلان‌ها انجام نشد.', 4]);
});

test('whoever reads older notices stays with them when there is news', async () => {
  const inbox = new Inbox();
  inbox.page = async () => ({ items: [item(4), item(3)], unread_count: 4, next_before: 3 });
  await inbox.state.load();
  inbox.page = async () => ({ items: [item(2), item(1)], unread_count: 4, next_before: null });
  await inbox.state.load({ more: true });
  inbox.page = async () => ({ items: [item(5), item(4)], unread_count: 5, next_before: 4 });
  await inbox.state.renew();
  // Notice 4 is on the new page and in the old list, so the two join without a gap, and the end
  // already reached still holds. Further down, 9 and 8 share nothing with the list, which starts
  // anew.
  expect(inbox.titles).toEqual(['order 5', 'order 4', 'order 3', 'order 2', 'order 1']);
  expect(inbox.state.hasMore).toBe(false);
  await inbox.clock.advance(5000);
  // More than fits on a page: others may be missing in between.
  inbox.page = async () => ({ items: [item(9), item(8)], unread_count: 9, next_before: 8 });
  await inbox.state.renew();
  expect([inbox.titles, inbox.state.hasMore]).toEqual([['order 9', 'order 8'], true]);
});

test('two quick taps mark a notice once, and the page shows what the shop has made of it', async () => {
  const inbox = new Inbox();
  const { state, clock } = inbox;
  inbox.page = async () => ({ items: [item(3), item(2)], unread_count: 3, next_before: 2 });
  await state.load();
  inbox.page = async () => ({ items: [item(1)], unread_count: 3, next_before: null });
  await state.load({ more: true });
  inbox.asked.length = 0;
  inbox.page = async () => ({ items: [item(3), item(2)], unread_count: 2, next_before: 2 });
  // The second tap finds the event already being marked, and the third notice is already read, so
  // one post goes out.
  const taps = [state.read(notice(1)), state.read(notice(1)), state.read(notice(2, { read: true }))];
  expect(state.isMarking(notice(1))).toBe(true);
  await clock.advance(5000);
  await Promise.all(taps);
  expect(inbox.asked).toEqual(['POST wp-panel:1', '?limit=30']);
  // Also of those that were not read again.
  expect(state.items.map(({ isRead }) => isRead)).toEqual([false, false, true]);
  // The count of 2 is the one the shop sent with the page read again, not 3 less one.
  expect([state.unreadCount, state.isMarking(notice(1))]).toEqual([2, false]);
});

test('what can’t be marked stays unread until the next press', async () => {
  const inbox = new Inbox();
  const { state, clock } = inbox;
  await state.load();
  inbox.asked.length = 0;
  inbox.isOnline = false;
  await state.read(notice(1));
  expect([state.error, state.items[1]?.isRead]).toEqual(['ثبت وضعیت خوانده‌شده انجام نشد.', false]);
  inbox.isOnline = true;
  await clock.advance(60_000);
  // A minute later nothing was sent: a failed mark isn't repeated by itself.
  expect(inbox.asked).toEqual([]);
  const pressed = state.read(notice(1));
  await clock.advance(5000);
  await pressed;
  // The page still tells of notice 1 as unread; it shows as read because the state marks its own
  // copy after the successful post.
  expect([inbox.asked[0], state.items[1]?.isRead]).toEqual(['POST wp-panel:1', true]);
});

test('the badge follows also when the page is gone', async () => {
  const inbox = new Inbox();
  const reading = inbox.state.read(notice(2));
  // Disposed while the post is under way. The list is no longer renewed, but the session is still
  // the owner's, so the badge is refreshed.
  inbox.state.dispose();
  await reading;
  expect(inbox.badges).toBe(1);
});

test('an event opens its order once, for the session that was told, and nothing for anybody else', async () => {
  const inbox = new Inbox();
  const { state, clock, page } = inbox;
  await state.openEvent('wp-panel:1');
  expect(inbox.opened).toEqual([['7', 'sara']]);
  inbox.page = () => Promise.reject(new ConnectionError('offline'));
  await state.openEvent('wp-panel:1');
  expect(state.error).toBe('باز کردن اعلان انجام نشد.');
  inbox.page = page;
  await clock.advance(60_000);
  expect(inbox.opened).toHaveLength(1);
  const missing = state.openEvent('wp-panel:9');
  // The last of the three reads comes at 400 + 800 = 1200 ms; only then is the event given up.
  await clock.advance(1200);
  await missing;
  expect(state.error).toBe('این اعلان در صندوق حساب شما پیدا نشد.');
  inbox.session = 'mina';
  inbox.asked.length = 0;
  // The owner is still "sara", so for "mina" all three calls end before any request.
  await Promise.all([state.load(), state.openEvent('wp-panel:1'), state.read(notice(1))]);
  expect(inbox.asked).toEqual([]);
});
