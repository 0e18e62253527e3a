import { expect, test } from 'vitest';
import { Recovery } from '../../../app-state/events/recovery.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { ConnectionError } from '../../../base/errors.ts';
import { FakeClock, settle } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { AccountNotificationsState } from './account-notifications-state.ts';

const item = (number: number | string, changes: JsonObject = {}): JsonObject => ({
  event_id: `wp-panel:${number}`,
  kind: 'order.updated',
  title: `order ${number}`,
  body: '',
  order_id: 7,
  read: false,
  ...changes,
});

/** The hub as far as the page needs it; its inbox answers when the test says so. */
class Inbox {
  session: string | undefined = 'sara';
  accountEventRevision = 0;
  inboxRevision = 0;
  badges = 0;
  isOnline = true;
  readonly asked: string[] = [];
  readonly opened: unknown[] = [];
  /** Ends when the shopper leaves the order that was opened. */
  visit = Promise.resolve();
  page: () => Promise<JsonObject> = async () => ({ items: [item(2), item(1)], unread_count: 2 });
  readonly clock = new FakeClock();
  readonly reconnects = new ValueNotifier(0);
  readonly recovery = new Recovery(
    { clock: this.clock, foreground: true },
    { reconnects: this.reconnects, reached: new ValueNotifier(true) },
  );
  readonly state: AccountNotificationsState;

  constructor() {
    const inbox = this;
    const auth = {
      hasAccount: true,
      get sessionIdentity() {
        return inbox.session;
      },
      request: async (method: string, _path: string, { body }: { body: JsonObject }) => {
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
    this.state = new AccountNotificationsState(
      hub as unknown as ConstructorParameters<typeof AccountNotificationsState>[0],
      (...order) => {
        this.opened.push(order);
        return this.visit;
      },
      this.clock,
    );
  }

  get titles(): unknown[] {
    return this.state.items.map(({ title }) => title);
  }
}

test('pages follow each other; a notice that comes again keeps its place', async () => {
  const inbox = new Inbox();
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
  expect(inbox.titles).toEqual(['new', 'order 2', 'order 12345678901234567890', 'order 1']);
  expect(inbox.asked).toEqual(['?limit=30', '?limit=30&before=2']);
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
  expect(inbox.titles).toEqual(['order 5', 'order 4', 'order 3', 'order 2', 'order 1']);
  expect(inbox.state.hasMore).toBe(false);
  await inbox.clock.advance(5000);
  // More than fits on a page: others may be missing in between.
  inbox.page = async () => ({ items: [item(9), item(8)], unread_count: 9, next_before: 8 });
  await inbox.state.renew();
  expect([inbox.titles, inbox.state.hasMore]).toEqual([['order 9', 'order 8'], true]);
});

test('two quick taps mark a notice once, at once, and have the page read once, whoever tells of it', async () => {
  const inbox = new Inbox();
  const { state, clock } = inbox;
  await state.load();
  // An answer that was under way does not know it yet.
  const late = Promise.withResolvers<JsonObject>();
  inbox.page = () => late.promise;
  void state.load();
  inbox.asked.length = 0;
  const taps = [state.read(item(1)), state.read(item(1)), state.read(item(2, { read: true }))];
  await settle();
  late.resolve({ items: [item(2), item(1)], unread_count: 2 });
  await settle();
  expect(state.items.map(({ read }) => read)).toEqual([false, true]);
  await clock.advance(2000);
  await Promise.all(taps);
  expect(inbox.asked).toEqual(['POST wp-panel:1', '?limit=30']);

  inbox.asked.length = 0;
  const reading = state.read(item(2));
  inbox.inboxRevision++;
  state.changed();
  await clock.advance(2000);
  await reading;
  expect([inbox.asked, inbox.badges]).toEqual([['POST wp-panel:2', '?limit=30'], 0]);
});

test.each([
  ['stays', false],
  ['goes', true],
])('what is read without a network counts once the shop is back, whether the page %s', async (_, isGone) => {
  const inbox = new Inbox();
  const { state, clock, reconnects } = inbox;
  await state.load();
  inbox.isOnline = false;
  void state.openOrder(item(1));
  await settle();
  expect(state.error).toBe('ثبت وضعیت خوانده‌شده انجام نشد.');
  if (isGone) state.dispose();
  inbox.isOnline = true;
  reconnects.value++;
  await clock.advance(2000);
  expect(inbox.asked.filter((path) => path.startsWith('POST'))).toEqual(['POST wp-panel:1']);
  if (isGone) expect(inbox.badges).toBe(1);
  else expect([state.error, state.items.map(({ read }) => read)]).toEqual([undefined, [false, true]]);
});

test('the badge follows also when the page is gone', async () => {
  const inbox = new Inbox();
  const reading = inbox.state.read(item(2));
  inbox.state.dispose();
  await reading;
  expect(inbox.badges).toBe(1);
});

test('an event opens its order for the session that was told, and nothing for anybody else', async () => {
  const inbox = new Inbox();
  await inbox.state.openEvent('wp-panel:1');
  expect(inbox.opened).toEqual([['7', 'sara']]);
  inbox.page = () => Promise.reject(new Error('offline'));
  await inbox.state.openEvent('wp-panel:1');
  expect(inbox.state.error).toBe('باز کردن اعلان انجام نشد.');
  inbox.session = 'mina';
  inbox.asked.length = 0;
  await Promise.all([inbox.state.load(), inbox.state.openEvent('wp-panel:1'), inbox.state.read(item(1))]);
  expect(inbox.asked).toEqual([]);
});

test('whoever comes for an order is led past the inbox, unless that takes long or goes wrong', async () => {
  const found = new Inbox();
  const visit = Promise.withResolvers<void>();
  found.visit = visit.promise;
  found.state.start('wp-panel:1');
  await found.clock.advance(5000);
  expect([found.opened.length, found.state.leads]).toEqual([1, true]);
  visit.resolve();
  await settle();
  expect(found.state.leads).toBe(false);

  const slow = new Inbox();
  slow.page = () => new Promise(() => undefined);
  slow.state.start('wp-panel:1');
  await slow.clock.advance(400);
  expect(slow.state.leads).toBe(true);
  await slow.clock.advance(200);
  expect(slow.state.leads).toBe(false);

  const offline = new Inbox();
  offline.page = () => Promise.reject(new ConnectionError('offline'));
  offline.state.start('wp-panel:1');
  await settle();
  expect(offline.state.leads).toBe(false);
});

test('the order of a notification that was tapped without a network opens once the shop is back, unless another was', async () => {
  const inbox = new Inbox();
  const { state, page, clock, reconnects } = inbox;
  const tapOffline = async () => {
    inbox.page = () => Promise.reject(new ConnectionError('offline'));
    void state.openEvent('wp-panel:1');
    await clock.advance(10);
    expect([state.error, inbox.opened]).toEqual(['باز کردن اعلان انجام نشد.', []]);
    inbox.page = page;
  };
  await tapOffline();
  reconnects.value++;
  await settle();
  expect([state.error, inbox.opened]).toEqual([undefined, [['7', 'sara']]]);
  inbox.opened.length = 0;
  await tapOffline();
  await state.openOrder(item(2, { order_id: 8 }));
  reconnects.value++;
  await settle();
  expect(inbox.opened).toEqual([['8', 'sara']]);
});
