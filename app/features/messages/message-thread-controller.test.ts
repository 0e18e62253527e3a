/*
 * Drives one conversation's controller through loading, writing, lost connections and refusals,
 * and compares what it shows with what the shop and the phone's record hold. The first group works
 * against a sample shop whose requests can be held back, dropped or refused. The second builds a
 * gateway and a vault by hand, so that reading the record can fail and the shop can give any
 * reply. Where a test needs a fresh start, it opens a second controller, which knows the first
 * one's work only through the record.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { deferred } from '../../base/deferred.ts';
import { ConnectionError } from '../../base/errors.ts';
import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { MessageGateway } from './message-gateway.ts';
import { MessagePhone } from './message-phone.testing.ts';
import { MessageStore } from './message-store.ts';
import { MessageThreadController } from './message-thread-controller.ts';

/**
 * Shown when the line is lost, and also when a receipt doesn't fit the message that waits.
 */
const offline = 'اتصال کامل نشد. دوباره تلاش کنید.';
/**
 * Follows `offline` once the shop has been reached but knows nothing of the operation: the text
 * stays locked until the shopper sends it again.
 */
const unknown = 'نتیجه هنوز مشخص نیست. پیام محفوظ است؛ می‌توانید نتیجه را دوباره بررسی کنید.';
/**
 * Appears in the second group when the record can't be read, although writing to the vault would
 * succeed.
 */
const notStored = 'ذخیره روی دستگاه انجام نشد. فضای خالی را بررسی کنید.';

describe('at the sample shop', () => {
  let phone: MessagePhone;
  beforeEach(async () => {
    phone = await MessagePhone.open();
  });
  const bodies = ({ messages }: MessageThreadController) => messages.map(({ body }) => body);

  test('a new question becomes a conversation, and the next form begins empty', async () => {
    const thread = await phone.openThread();
    expect(thread.draft).toEqual({ topic: 'order' });
    // The elements run from left to right, so the errors are read after the attempt. Many checks
    // below lean on this order.
    expect([await thread.send(), thread.fieldErrors]).toEqual([
      false,
      { subject: 'این بخش را تکمیل کنید.', body: 'این بخش را تکمیل کنید.' },
    ]);
    thread.edit('subject', ' باتری ');
    thread.edit('body', ' کدام باتری؟ ');
    // Forgets the requests of opening, so that the list below proves exactly one request for the
    // sending, with its texts trimmed.
    phone.requests.length = 0;
    expect(await thread.send()).toBe(true);
    expect(phone.requests).toMatchObject([
      { body: { subject: 'باتری', body: 'کدام باتری؟', topic: 'order', attachments: [] } },
    ]);
    expect(thread).toMatchObject({ locked: false, draft: {}, ticket: { subject: 'باتری' } });
    // The record has moved from the form to the numbered conversation. Left under `new`, the old
    // question would fill the next form.
    expect(phone.record('new')).toEqual({});
    expect(phone.record(`thread-${thread.threadId}`)).toMatchObject({ ticket: { subject: 'باتری' } });
    expect((await phone.openThread()).subject).toBe('');
  });

  test('older messages come page by page, and an answer meanwhile keeps them', async () => {
    const id = phone.converse(95);
    const thread = await phone.openThread(id);
    expect([thread.messages.length, thread.hasOlder]).toEqual([30, true]);
    await thread.loadOlder();
    const { olderCursor } = thread;
    phone.answer(id, 'تازه');
    await thread.refresh();
    // Two pages of 30 and the new answer make 61. The newest page overlaps what is known, so the
    // cursor for older ones must stay where the second page ended.
    expect([thread.messages.length, thread.olderCursor]).toEqual([61, olderCursor]);
    // An empty page that names a cursor of its own. It shows no gap, so taking over its 1 would
    // skip the 35 messages that are still to come.
    const body = { ticket: { id }, messages: [], pagination: { next_before_id: 1, has_more: true } };
    phone.shop.faults.plan(`GET /app-api/account/messages/${id}`, { kind: 'refuse', status: 200, body }, 1);
    await thread.refresh();
    expect([thread.messages.length, thread.olderCursor]).toEqual([61, olderCursor]);
    await thread.loadOlder();
    await thread.loadOlder();
    expect([bodies(thread), thread.hasOlder]).toEqual([phone.said(id), false]);
    // Without a network the newest ones are there.
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    // Of the 96 messages only the newest 80 are kept on the phone.
    expect(bodies(await phone.openThread(id))).toEqual(phone.said(id).slice(-80));
  });

  test('older messages that a busy shop could not give come, also when an answer arrives before', async () => {
    const id = phone.converse(95);
    const thread = await phone.openThread(id);
    const busy = { kind: 'refuse', status: 503 } as const;
    phone.shop.faults.plan(`GET /app-api/account/messages/${id}`, busy, 1);
    await thread.loadOlder();
    expect([thread.messages.length, thread.isCutOff]).toEqual([30, true]);
    phone.answer(id, 'تازه');
    await thread.renew();
    // One renewal brings both the answer and the page that failed: 30 + 1 + 30.
    expect([thread.messages.length, thread.isCutOff]).toEqual([61, false]);
  });

  test('what was said during a long absence is not left out', async () => {
    const id = phone.converse(95);
    const thread = await phone.openThread(id);
    await thread.loadOlder();
    // Counted from the oldest, 36 to 95 are loaded and 135 now exist. The newest page holds 106 to
    // 135, which leaves 96 to 105 missing.
    for (let count = 0; count < 40; count++) phone.answer(id, `تازه ${count}`);
    await thread.refresh();
    // Until the messages between are there, those before them wait too.
    const shown = () => thread.connectedMessages.map(({ body }) => body);
    expect(shown()).toEqual(phone.said(id).slice(-30));
    // Brings 76 to 105 and so touches both sides of the gap. From 36 on nothing is missing, which
    // makes 100 messages.
    await thread.loadOlder();
    expect(shown()).toEqual(phone.said(id).slice(-100));
    // The cursor now stands at 76, so the next pages partly repeat what is known before they reach
    // the first messages.
    while (thread.hasOlder) await thread.loadOlder();
    expect(bodies(thread)).toEqual(phone.said(id));
  });

  test('what the support says while the conversation is open is told, not what was said before', async () => {
    const id = phone.converse(3);
    const thread = await phone.openThread(id);
    const before = thread.connectedMessages;
    expect(thread.answers).toEqual([]);
    phone.answer(id, 'یک');
    phone.answer(id, 'دو');
    await thread.renew();
    expect(thread.answers).toMatchObject([{ body: 'یک' }, { body: 'دو' }]);
    // Those that were there stay the same objects: they are not drawn again.
    expect(thread.connectedMessages.filter((message) => before.includes(message))).toHaveLength(3);
    // Compared as an object below: the shopper's own message is no answer, and a new list would
    // look like news.
    const { answers } = thread;
    thread.edit('body', 'سه');
    await thread.send();
    await thread.refresh();
    expect(thread.answers).toBe(answers);
  });

  test('a hundred answers at once cost two readings, and the newest are there', async () => {
    const id = phone.converse();
    const thread = await phone.openThread(id);
    phone.takeNames();
    for (let count = 1; count <= 100; count++) {
      phone.answer(id, `پاسخ ${count}`);
      void thread.renew();
      // The loop runs without a break otherwise, and all renewals would fall into one turn. The
      // pause lets work begin in between, so that later answers need a second reading.
      if (count === 50) await settle();
    }
    await phone.clock.advance(50);
    // Each asks for the conversation and what its states are called.
    expect(phone.takeNames()).toHaveLength(4);
    // The last page holds 71 to 100, and what was read earlier doesn't reach up to it, so only
    // these 30 are connected.
    expect(thread.connectedMessages.map(({ body }) => body)).toEqual(phone.said(id).slice(-30));
  });

  test.each([
    ['the shop has it, and nobody heard', true],
    ['it never left', false],
  ])('a message without an answer arrives once, and only by the shopper’s hand: %s', async (_, arrives) => {
    const id = phone.converse();
    const thread = await phone.openThread(id);
    thread.edit('body', 'کجاست؟');
    // Both cases look alike to the phone. Only whether `ask` runs before the error decides if the
    // shop has the message.
    phone.onRequest = async (name, ask) => {
      if (arrives) await ask();
      throw new ConnectionError(`${name} lost`);
    };
    phone.takeNames();
    expect([await thread.send(), thread.error, thread.editable]).toEqual([false, offline, false]);
    expect(phone.takeNames()).toEqual([`POST /account/messages/${id}/messages`]);
    // Stored before it is disposed of, since the next controller learns of the message from the
    // record alone.
    await thread.flush();
    thread.dispose();

    phone.onRequest = (__, ask) => ask();
    const next = await phone.openThread(id);
    expect(next).toMatchObject({ locked: true, body: 'کجاست؟', isCutOff: true });
    phone.takeNames();
    const operation = `GET /account/messages/operations/${next.pending.operation_id}`;
    await next.heal();
    // The shop is asked about the operation before anything else. Had the message been sent at
    // once, the case where it arrived would depend on the shop recognising it.
    expect([phone.takeNames()[0], next.locked, next.isCutOff]).toEqual([operation, !arrives, false]);
    if (!arrives) {
      expect(next.error).toBe(unknown);
      // Recovering only asks again and changes nothing here; `retry()` is what sends.
      expect([await next.recover(), next.error]).toEqual([false, unknown]);
      expect([await next.retry(), next.error]).toEqual([true, undefined]);
    }
    expect([phone.said(id), bodies(next), next.body]).toEqual([['کجاست؟'], ['کجاست؟'], '']);
  });

  test('what has become of a message is asked unseen, and no longer when she sends it again meanwhile', async () => {
    const id = phone.converse();
    const thread = await phone.openThread(id);
    thread.edit('body', 'کجاست؟');
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    await thread.send();
    const { revision, error } = thread;
    let isSilent = true;
    // Once false, `isSilent` stays false, so even a short flicker of the error or of `busy` is
    // caught.
    thread.addListener(() => {
      isSilent &&= thread.error === error && !thread.busy;
    });
    await thread.heal();
    // The higher revision shows that the attempt did leave a trace, and that the silence isn't
    // just a lack of any work.
    expect([isSilent, thread.isCutOff, thread.revision > revision]).toEqual([true, true, true]);

    // Holds the question about the operation back until the second sending has begun. Its late
    // reply must not bring back an error or lock a message that has arrived.
    const late = deferred<void>();
    phone.onRequest = async (name, ask) => {
      if (name.includes('operations')) await late.promise;
      return ask();
    };
    const asked = thread.heal();
    const sent = thread.retry();
    late.resolve();
    expect(await sent).toBe(true);
    await asked;
    expect([thread.error, phone.said(id)]).toEqual([undefined, ['کجاست؟']]);
  });

  // A bare status says nothing about the operation itself, not even 422. The message therefore
  // stays locked and can be sent again, unlike one whose refusal names its operation.
  test.each([400, 413, 422, 500])(
    'a shop that answers %d to everything for a minute has the message afterwards as it was written',
    async (status) => {
      const id = phone.converse();
      const thread = await phone.openThread(id);
      thread.edit('body', 'کجاست؟');
      phone.shop.faults.plan('/app-api/account/*', { kind: 'refuse', status }, 100);
      expect([await thread.send(), await thread.retry(), await thread.recover()]).toEqual([
        false,
        false,
        false,
      ]);
      phone.shop.faults.clear();
      expect([thread.locked, await thread.retry(), phone.said(id)]).toEqual([true, true, ['کجاست؟']]);
    },
  );

  test('a conversation that was opened without a network is there as soon as there is one', async () => {
    const id = phone.converse(2);
    phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
    const thread = await phone.openThread(id);
    // Kept for comparison: attempts in the background may neither replace this error nor show that
    // they are loading, until one succeeds.
    const { error } = thread;
    expect(thread).toMatchObject({ isCutOff: true, messages: [], error: expect.anything() });
    let isSilent = true;
    thread.addListener(() => {
      isSilent &&= thread.error === error && !thread.refreshing;
    });
    await phone.clock.advance(3001);
    await thread.heal();
    expect([thread.isCutOff, isSilent]).toEqual([true, true]);
    phone.onRequest = (_, ask) => ask();
    await phone.clock.advance(3001);
    await thread.heal();
    expect(thread).toMatchObject({ isCutOff: false, error: undefined });
    expect(thread.messages).toHaveLength(2);
  });

  test('a conversation that the shop closes while the shopper writes keeps the draft', async () => {
    const id = phone.converse(1);
    const thread = await phone.openThread(id);
    thread.edit('body', 'یک چیز دیگر');
    phone.shop.support.serve(id, { status: 'closed' });
    expect(await thread.send()).toBe(false);
    expect(thread).toMatchObject({ locked: false, body: 'یک چیز دیگر' });
    expect(thread.error).toContain('بسته است');
    await thread.refresh();
    // The refusal alone freed the draft; the refresh tells that the conversation is closed.
    // Sending then fails until it is opened again, and the draft waits through all of it.
    expect([thread.closed, await thread.send(), await thread.setClosed(false)]).toEqual([true, false, true]);
    expect([await thread.send(), phone.said(id)]).toEqual([true, ['پاسخ 1', 'یک چیز دیگر']]);
  });

  test("somebody else's conversation is wiped from the phone, not what the shopper wrote", async () => {
    const id = phone.converse(2);
    const thread = await phone.openThread(id);
    thread.edit('body', 'پیش‌نویس');
    // Hands the conversation to another account behind the phone's back, so that the next refresh
    // is no longer entitled to it.
    phone.shop.database.run('UPDATE support_tickets SET account = 1 WHERE id = ?', id);
    await thread.refresh();
    expect(thread).toMatchObject({ ticket: {}, messages: [], offline: true, body: 'پیش‌نویس' });
    // The stored copy has to go as well, or the next opening would show it again. Only the draft
    // belongs to the shopper.
    expect(phone.record(`thread-${id}`)).toMatchObject({ ticket: {}, draft: { body: 'پیش‌نویس' } });
  });

  test('the draft is stored a moment after the last letter, without what nobody touched', async () => {
    const id = phone.converse();
    const thread = await phone.openThread(id);
    expect(phone.record(`thread-${id}`).draft).toEqual({});
    thread.edit('body', 'س');
    await phone.clock.advance(299);
    // Starts the wait of 300 ms anew: 598 ms after the first letter nothing is stored yet, and one
    // more completes the pause after the second.
    thread.edit('body', 'سل');
    await phone.clock.advance(299);
    expect(phone.record(`thread-${id}`).draft).toEqual({});
    await phone.clock.advance(1);
    expect(phone.record(`thread-${id}`).draft).toEqual({ body: 'سل' });
    phone.storeIsFull = true;
    thread.edit('body', 'سلا');
    await phone.clock.advance(300);
    expect(thread.error).toBe('ذخیره پیش‌نویس انجام نشد. دوباره تلاش کنید.');
    phone.requests.length = 0;
    // The message must be noted before it leaves. As that fails, no request goes out and the text
    // stays editable.
    expect([await thread.send(), thread.error, phone.takeNames()]).toEqual([
      false,
      'ذخیره پیام انجام نشد. دوباره تلاش کنید.',
      [],
    ]);
    expect(thread).toMatchObject({ editable: true, body: 'سلا' });
  });

  test('after signing out nothing changes any more, and nothing is asked', async () => {
    const thread = await phone.openThread(phone.converse(1));
    const answer = deferred<void>();
    phone.onRequest = async (_, ask) => {
      await answer.promise;
      return ask();
    };
    const refreshed = thread.refresh();
    // Read while the refresh is held back, so that any change its late reply makes would show as a
    // higher revision.
    const { revision } = thread;
    // Lets signing out and in pass. The refresh begun before still waits for `answer`.
    phone.onRequest = (_, ask) => ask();
    await phone.auth.logout();
    // The same account comes back, yet the old controller must stay inactive: it belongs to the
    // sign-in, not to the account's number.
    await phone.signIn();
    answer.resolve();
    await refreshed;
    phone.takeNames();
    await Promise.all([thread.refresh(), thread.loadOlder(), thread.send(), thread.recover()]);
    expect([thread.active, thread.revision, phone.takeNames()]).toEqual([false, revision, []]);
  });
});

describe('when the phone could not read what it remembers', () => {
  // A reply that waits in the record of conversation 5. Its `operation_id` stands in the payload
  // too, because an entry counts as whole only when both agree.
  const sent = { operation_id: 'a', endpoint: '/account/messages/5/messages', kind: 'reply' };
  const payload = { body: 'قبلی', attachments: [], operation_id: 'a' };
  const pending = { ...sent, payload, state: 'pending' };
  let texts: Map<string, string>;
  let isBroken: boolean;
  let asked: string[];
  beforeEach(() => {
    const value = { draft: { body: 'قبلی' }, pending };
    texts = new Map([['zelvora.messages.7.thread-5', JSON.stringify({ owner: 7, value })]]);
    isBroken = true;
    asked = [];
  });
  const open = async (answer: (path: string) => JsonObject) => {
    const vault = {
      read: async (key: string) => {
        // Only reading fails. A controller that took this for an empty record could overwrite the
        // waiting message, as writing still works.
        if (isBroken) throw new Error('Locked');
        return texts.get(key);
      },
      write: async (key: string, text: string) => void texts.set(key, text),
    };
    const gateway: MessageGateway = {
      signedIn: true,
      accountId: 7,
      sessionIdentity: 's',
      request: async (method, path) => {
        asked.push(`${method} ${path}`);
        return answer(path);
      },
    };
    const thread = new MessageThreadController(gateway, new MessageStore(vault), 5);
    await thread.initialize();
    return thread;
  };
  // The least that opening needs: an empty schema, and the ticket without any messages.
  const calm = (path: string): JsonObject => (path.endsWith('schema') ? {} : { ticket: { id: 5 } });

  test('an unanswered message is found before another one is sent', async () => {
    const thread = await open(calm);
    // Nothing is locked, because the controller can't know of the waiting message yet; the error
    // is all that hints at it.
    expect(thread).toMatchObject({ locked: false, ticket: { id: 5 }, offline: false, error: notStored });
    thread.edit('body', 'تازه');
    isBroken = false;
    asked = [];
    // Sending reads the record first now that it can. It finds the earlier message and stops
    // without a request, since a new entry would take that one's place.
    expect([await thread.send(), asked]).toEqual([false, []]);
    // The text just typed wins over the stored draft, while the waiting message is taken from the
    // record.
    expect(thread).toMatchObject({ pending, busy: false, body: 'تازه' });
    expect(JSON.parse(texts.get('zelvora.messages.7.thread-5') ?? '')).toMatchObject({ value: { pending } });
  });

  test('a record that nobody can read is replaced', async () => {
    // Broken JSON stays broken, unlike a vault that is locked for a while, so here the record may
    // be replaced.
    texts.set('zelvora.messages.7.thread-5', '{');
    isBroken = false;
    const thread = await open(calm);
    expect(thread).toMatchObject({ ready: true, offline: false, error: undefined });
    expect(JSON.parse(texts.get('zelvora.messages.7.thread-5') ?? '')).toMatchObject({ owner: 7 });
  });

  test.each<[string, JsonObject, string | undefined]>([
    [
      'of another operation',
      { operation_id: 'b', operation_status: 'accepted', message: { id: 1 } },
      offline,
    ],
    ['without its message', { operation_id: 'a', operation_status: 'accepted', ticket: { id: 5 } }, offline],
    [
      'of another conversation',
      { operation_id: 'a', operation_status: 'accepted', ticket: { id: 6 }, message: { id: 1 } },
      offline,
    ],
    [
      'still open',
      { operation_id: 'a', operation_status: 'processing' },
      'نتیجه ارسال هنوز در حال بررسی است.',
    ],
  ])('a receipt %s settles nothing', async (_, receipt, error) => {
    // Opening must read the waiting message this time, as there would be nothing to recover
    // without it.
    isBroken = false;
    const thread = await open((path) => (path.includes('operations') ? receipt : calm(path)));
    // A receipt counts only if it names operation `a` and conversation 5 and brings the message.
    // Otherwise the entry stays as it was and can be asked about again.
    expect([await thread.recover(), thread.error, thread.pending]).toEqual([false, error, pending]);
  });

  test('a refusal that comes with a failure frees the form and names the fields', async () => {
    isBroken = false;
    // The first issue loses its markup and goes to its field; the second names no field and is
    // left out.
    const issues: JsonObject[] = [{ field: 'body', message: 'خیلی <b>بلند</b>' }, { message: 'x' }];
    const body = { operation_id: 'a', operation_status: 'rejected', message: 'نه', issues };
    const thread = await open((path) => {
      // Only the sending ends this way. The conversation itself is read from a path that ends with
      // its number.
      if (path.endsWith('/messages')) throw new AuthFailure(422, 'پذیرفته نشد.', body);
      return calm(path);
    });
    expect(await thread.retry()).toBe(false);
    // The refusal names operation `a`, so it is final: the form is free again with its text, and
    // the error is the failure's own, not the body's.
    expect(thread).toMatchObject({ locked: false, error: 'پذیرفته نشد.', body: 'قبلی' });
    expect(thread.fieldErrors).toEqual({ body: 'خیلی بلند' });
  });

  test('a journal that leads elsewhere is not followed', async () => {
    isBroken = false;
    // An endpoint outside the messages makes `requestOf` give nothing, whatever the rest of the
    // entry says.
    const value = { pending: { ...pending, endpoint: '/account/orders' } };
    texts.set('zelvora.messages.7.thread-5', JSON.stringify({ owner: 7, value }));
    const thread = await open(calm);
    asked = [];
    // No request goes out, and the entry stays locked instead of being dropped.
    expect([await thread.retry(), asked, thread.locked]).toEqual([false, [], true]);
    expect(thread.error).toBe('اطلاعات پیام در انتظار ارسال معتبر نیست.');
  });
});
