/*
 * Checks on a simulated phone that a message reaches the shop once and from its own account,
 * whoever looks after it meanwhile. The tests write on a page, often without a network, then leave
 * it or restart the application and bring the line back. The shop's own list of messages and what
 * the outbox still tells decide the outcome. `phone` and `outbox` are made anew before each test,
 * and a restart replaces the outbox.
 */
import { beforeEach, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import type { MessageOutbox } from './message-outbox.ts';
import { MessagePhone } from './message-phone.testing.ts';

let phone: MessagePhone;
let outbox: MessageOutbox;
beforeEach(async () => {
  phone = await MessagePhone.open();
  outbox = phone.outbox();
});

const goOffline = () => {
  phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
};

/** As the page does it. */
const openPage = async (id?: number) => {
  // Entering comes before loading: `look()` then ends an unseen controller of the same
  // conversation before the page asks for anything.
  const thread = outbox.thread(id);
  outbox.enter(thread);
  await thread.initialize();
  return thread;
};

const leavePage = async (thread: Awaited<ReturnType<typeof openPage>>) => {
  void thread.flush();
  outbox.leave(thread);
  thread.dispose();
  // `look()` takes the message up without anyone awaiting it, so that work has to run before a
  // test compares.
  await phone.clock.advance(0);
};

/**
 * The page is neither flushed nor left here, so the next outbox can go only by what was stored
 * before.
 */
const closeApplication = async () => {
  phone.restart();
  await phone.signIn();
  outbox = phone.outbox();
  outbox.look();
  await phone.clock.advance(0);
};

test.each([
  ['its page was left', leavePage],
  ['the application was closed', closeApplication],
])('a reply that found no network arrives once although %s', async (_, go) => {
  // One answer stands there already, so the reply makes two texts at the shop; sent twice, it
  // would make three.
  const id = phone.converse(1);
  const thread = await openPage(id);
  thread.edit('body', 'کجاست؟');
  goOffline();
  expect(await thread.send()).toBe(false);
  expect(outbox.messages).toEqual([]); // its page tells of it
  await go(thread);
  expect(outbox.messages).toMatchObject([{ threadId: id, words: 'کجاست؟', goesOn: true }]);
  // Opened again, the page tells the same, and looks after it alone.
  const again = await openPage(id);
  expect([again.standing, outbox.messages]).toMatchObject([{ phase: 'unanswered', goesOn: true }, []]);
  await leavePage(again);
  await phone.lineIsBack();
  expect([phone.said(id), outbox.messages]).toEqual([['پاسخ 1', 'کجاست؟'], []]);
  expect(phone.record(`thread-${id}`)).toMatchObject({ draft: {}, pending: {} });
  expect([...phone.settings.values()]).toEqual([[]]);
});

test('a page that is left in the middle of sending sends it no second time', async () => {
  const id = phone.converse();
  const thread = await openPage(id);
  thread.edit('body', 'یک');
  // Not awaited, because the page has to go before the sending is settled.
  const sent = thread.send();
  await leavePage(thread);
  await sent;
  await phone.clock.advance(0);
  await phone.lineIsBack();
  expect([phone.said(id), outbox.messages]).toEqual([['یک'], []]);
});

test('news of the account while a conversation begins make no second one of it', async () => {
  const thread = await openPage();
  thread.edit('subject', 'باتری');
  thread.edit('body', 'کدام؟');
  // Runs `look()` at each change that the sending announces. The page must count as looking after
  // its message at all of them, or the outbox would take up the same one beside it.
  thread.addListener(() => outbox.look());
  expect(await thread.send()).toBe(true);
  await phone.clock.advance(0);
  expect(outbox.messages).toEqual([]);
});

test('a first question becomes a conversation unseen, and the next form begins empty', async () => {
  const thread = await openPage();
  thread.edit('subject', 'باتری');
  thread.edit('body', 'کدام؟');
  goOffline();
  await thread.send();
  await leavePage(thread);
  expect(outbox.messages).toMatchObject([{ threadId: undefined, subject: 'باتری', words: 'کدام؟' }]);
  await phone.lineIsBack();
  const center = phone.center();
  await center.initialize();
  expect(center.items).toMatchObject([{ subject: 'باتری' }]);
  expect((await openPage()).draft).toEqual({ topic: 'order' });
});

test("nobody sends another account's message; it goes on when its writer comes back", async () => {
  const id = phone.converse();
  const thread = await openPage(id);
  thread.edit('body', 'مال من');
  goOffline();
  await thread.send();
  await leavePage(thread);
  phone.onRequest = (_, ask) => ask();
  await phone.auth.logout();
  await phone.signIn(phone.shop.accounts.create('someone', ''));
  await phone.clock.advance(0);
  phone.takeNames();
  await phone.lineIsBack();
  // The outbox asks only for unsettled writes of the account that is signed in, so the line's
  // return causes no request at all.
  expect([outbox.messages, phone.takeNames(), phone.said(id)]).toEqual([[], [], []]);
  await phone.auth.logout();
  await phone.signIn();
  await phone.clock.advance(0);
  await phone.lineIsBack();
  expect(phone.said(id)).toEqual(['مال من']);
});

test('what the shop refuses unseen is told in the list and on the next page, with the text still there', async () => {
  const id = phone.converse(1);
  const thread = await openPage(id);
  thread.edit('body', 'یک چیز دیگر');
  goOffline();
  await thread.send();
  await leavePage(thread);
  // Closed while the reply still waits, so that the refusal comes when no page is open to show it.
  phone.shop.support.serve(id, { status: 'closed' });
  await phone.lineIsBack();
  const refused = { threadId: id, words: 'یک چیز دیگر', goesOn: false };
  expect(outbox.messages).toMatchObject([refused]);
  // The refusal must outlast a restart too, which it can only do from the phone's record.
  await closeApplication();
  expect(outbox.messages).toMatchObject([refused]);
  const again = await openPage(id);
  expect(again).toMatchObject({ locked: false, body: 'یک چیز دیگر', closed: true });
  expect(again.error).toContain('بسته است');
  // Once a page has told of the refusal, leaving it must not put the message back in the list.
  await leavePage(again);
  expect(outbox.messages).toEqual([]);
});

test('a phone that can’t note that something waits sends nothing', async () => {
  const thread = await openPage(phone.converse());
  thread.edit('body', 'سلام');
  phone.storeIsFull = true;
  phone.takeNames();
  expect([await thread.send(), thread.error, phone.takeNames()]).toEqual([
    false,
    'ذخیره پیام انجام نشد. دوباره تلاش کنید.',
    [],
  ]);
});
