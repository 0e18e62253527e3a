/*
 * Drives the push transport, its messaging client and the background dispatcher against one fake
 * phone, and checks both what the phone is asked and what the app hears. Calls go out through
 * `invoke`, which notes them in `asked` and answers from the `answers` table; messages come back
 * by way of `call`, through the handler that the code under test registered. A typical test starts
 * the transport, empties `asked`, changes an answer and compares the methods that follow. Limits
 * of many seconds pass at once, because the tests advance a fake clock.
 */
import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { type Channels, HostError, type HostValue, NoHandlerError } from '../../platform/platform.ts';
import type { Handler } from '../../platform/port-channels.ts';
import { OrderNotice } from '../notices/order-notice.ts';
import { dispatchBackgroundMessages } from './background-messages.ts';
import { FirebaseMessaging } from './firebase-messaging.ts';
import { FirebasePushTransport } from './firebase-push-transport.ts';
import { PushEnvelope } from './push-envelope.ts';

/**
 * A plain value is returned as it is. A function runs anew for each call, so it can throw, set a
 * timer or call back into the transport.
 */
type Answers = Record<string, HostValue | ((argument: HostValue) => HostValue | Promise<HostValue>)>;

const payload = { event_id: 'wp-panel:41', binding_id: 'binding-0123456789', kind: 'order.updated' };
const installation = 'installation-0123456789';

/** A phone whose answers the test gives; it writes down what it is asked. */
class Phone implements Channels {
  readonly clock = new FakeClock();
  readonly asked: [method: string, argument: HostValue][] = [];
  readonly handlers = new Map<string, Handler>();
  tell: (event: HostValue) => void = () => undefined;
  consent = false;
  /**
   * As they stand, these answers leave nothing that needs a registration: releases, stories and
   * the catalog are not requested, and `consent` is false.
   */
  readonly answers: Answers = {
    initializeGate: { contract: 1, available: true },
    'Messaging#setAutoInitEnabled': { isAutoInitEnabled: false },
    'Messaging#register': () => {
      // The id is not the answer to the call but comes in a separate one 10 ms later, so a test
      // must advance the clock before `register` can end.
      this.clock.after(10, () => void this.call('Messaging#onRegistered', installation));
      return null;
    },
    releaseStatus: { available: true, requested: false },
    storyStatus: { topic: 'zelvora_stories', requested: false, active: false, retiring: true },
    storyRetired: true,
    status: { requested: false },
  };
  /**
   * Fields are set from top to bottom, so `clock` has to stand above this one.
   */
  readonly transport = new FirebasePushTransport({
    channels: this,
    consent: () => this.consent,
    clock: this.clock,
  });

  async invoke(_channel: string, method: string, argument: HostValue = null): Promise<HostValue> {
    // Noted before the answer is worked out, so a call that fails is in the list too. The channel
    // is dropped: `status` of the catalog shares the table with the methods of `zelvora/push`.
    this.asked.push([method, argument]);
    const answer = this.answers[method];
    // A method without an answer gives null. What an answer throws becomes a rejection, because
    // this method is async.
    return typeof answer === 'function' ? answer(argument) : (answer ?? null);
  }

  handle(channel: string, handler: unknown): () => void {
    this.handlers.set(channel, handler as Handler);
    return () => undefined;
  }

  listen(_channel: string, listener: (event: HostValue) => void): () => void {
    this.tell = listener;
    return () => undefined;
  }

  async call(method: string, argument: HostValue): Promise<HostValue> {
    return this.handlers.get('zelvora/push-client')?.(method, argument) ?? null;
  }

  get methods(): string[] {
    return this.asked.map(([method]) => method);
  }
}

test.each<[string, HostValue | Error, boolean]>([
  ['as agreed', { contract: 1, available: true }, true],
  ['another contract', { contract: 2, available: true }, false],
  ['no push service', { contract: 1, available: false }, false],
  ['no channel', new NoHandlerError('zelvora/push', 'initializeGate'), false],
  ['a failure of the phone', new HostError('broken'), false],
])('the gate answers: %s', async (_, answer, expected) => {
  const phone = new Phone();
  phone.answers.initializeGate = () => {
    if (answer instanceof Error) throw answer;
    return answer;
  };
  // Two calls at the same moment share one attempt, so the gate is asked once and both get its
  // result.
  const both = await Promise.all([phone.transport.initialize(), phone.transport.initialize()]);
  expect(both).toEqual([expected, expected]);
  expect(phone.methods.filter((method) => method === 'initializeGate')).toHaveLength(1);
  // A refused gate ends the start before the messaging client is touched.
  expect(phone.methods.includes('Messaging#setAutoInitEnabled')).toBe(expected);
});

test('a failure of the push service itself is told, and the next attempt begins anew', async () => {
  const phone = new Phone();
  const works = phone.answers['Messaging#setAutoInitEnabled'] ?? null;
  phone.answers['Messaging#setAutoInitEnabled'] = () => {
    // `initialize` answers false to a plain `HostError`, so this rejection shows that the client
    // has turned it into an error of its own, with the code and message taken from the third
    // argument.
    throw new HostError('x', 'y', { code: 'no-services', message: 'Missing' });
  };
  await expect(phone.transport.initialize()).rejects.toMatchObject({
    code: 'no-services',
    message: 'Missing',
  });
  // The failed attempt left no client behind, so the next call goes through the whole start again.
  phone.answers['Messaging#setAutoInitEnabled'] = works;
  expect(await phone.transport.initialize()).toBe(true);
});

test('the id of the installation comes by itself, or the registration ends without it', async () => {
  const phone = new Phone();
  await expect(phone.transport.register()).rejects.toThrow('Push unavailable');
  await phone.transport.initialize();
  const registered = phone.transport.register();
  await phone.clock.advance(10);
  expect(await registered).toBe(installation);
  phone.answers['Messaging#register'] = () => {
    // Five characters are fewer than the 16 that an id needs, so this one is ignored and the
    // registration goes on waiting.
    phone.clock.after(10, () => void phone.call('Messaging#onRegistered', 'short'));
    return null;
  };
  // The expectation is attached before the clock moves; otherwise the rejection would come while
  // nobody handles it.
  const failed = expect(phone.transport.register()).rejects.toThrow('No installation id came');
  await phone.clock.advance(15_000);
  await failed;
});

test('a binding that was cleared meanwhile does not stay on the phone', async () => {
  const phone = new Phone();
  const { transport, clock } = phone;
  await transport.initialize();
  phone.answers.takeOpened = payload;
  const opened: PushEnvelope[] = [];
  transport.envelopes.listen((envelope) => opened.push(envelope));

  phone.asked.length = 0;
  // Not awaited: the clearing on the next line raises the count before this binding gets its turn,
  // so the phone is not asked to bind.
  const queued = transport.bind('binding-0123456789', 5.5);
  await transport.clearBinding();
  await queued;
  expect(phone.methods).toEqual(['clearBinding']);

  phone.asked.length = 0;
  phone.answers.bind = () => {
    // The clearing comes while the phone is still binding. It queues behind the binding, which
    // finds itself outdated and clears as well, hence two `clearBinding` calls below.
    void transport.clearBinding();
    return null;
  };
  await transport.bind('binding-0123456789', 5.5);
  await clock.advance(0);
  expect(phone.methods).toEqual(['bind', 'clearBinding', 'clearBinding']);
  expect(opened).toEqual([]);

  phone.answers.bind = null;
  phone.asked.length = 0;
  await transport.bind('binding-0123456789', 5.5);
  // The phone gets whole numbers: 5.5 is rounded down to 5.
  expect(phone.asked[0]).toEqual(['bind', { binding_id: 'binding-0123456789', expires_at: 5 }]);
  // The opened notice waits for a timer of 0 ms, so it has not arrived when `bind` ends.
  expect(opened).toEqual([]);
  await clock.advance(0);
  expect(opened).toMatchObject([{ eventId: 'wp-panel:41', opened: true }]);
});

test('the count carries only what is known', async () => {
  const phone = new Phone();
  await phone.transport.initialize();
  phone.asked.length = 0;
  const count = { bindingId: 'b', unreadCount: 2, hintRead: false };
  const orderNotice = new OrderNotice('wp-panel:41', 'shipped', 'تحویل شده');
  await phone.transport.setUnread(count);
  // The hint names 42 and the notice is for 41, so the status and its label stay out of the
  // message.
  await phone.transport.setUnread({ ...count, expectedHint: 'wp-panel:42', orderNotice });
  await phone.transport.setUnread({ ...count, expectedHint: 'wp-panel:41', orderNotice, hintRead: true });
  const base = { binding_id: 'b', unread_count: 2 };
  expect(phone.asked.map(([, argument]) => argument)).toEqual([
    base,
    { ...base, expected_hint: 'wp-panel:42' },
    {
      ...base,
      expected_hint: 'wp-panel:41',
      hint_read: true,
      verified_event: 'wp-panel:41',
      status: 'shipped',
      status_label: 'تحویل شده',
    },
  ]);
});

test('the registration goes with the last feature that needs it', async () => {
  const phone = new Phone();
  const { transport, answers } = phone;
  await transport.initialize();
  expect(await transport.registrationUnused()).toBe(true);
  // An answer without `requested` doesn't say that the catalog is unused, so it counts as a need.
  answers.status = null;
  expect(await transport.registrationUnused()).toBe(false);
  answers.status = () => {
    // A phone without the catalog channel can't tell either: the topic is left, but the
    // registration stays.
    throw new NoHandlerError('zelvora/catalog_refresh', 'status');
  };
  await transport.leaveReleases('zelvora_direct_releases');
  expect(phone.methods).not.toContain('Messaging#unregister');
  answers.status = { requested: false };
  // The consent to order notices is now the one remaining need, and it is enough to keep the
  // registration.
  phone.consent = true;
  phone.asked.length = 0;
  await transport.storyTopicEnabled(false);
  expect(phone.methods).toContain('Messaging#unsubscribeFromTopic');
  expect(phone.methods).not.toContain('Messaging#unregister');
  phone.consent = false;
  await transport.storyTopicEnabled(false);
  expect(phone.methods).toContain('Messaging#unregister');
  // Switching on needs an `active` story status, and the phone still says false.
  await expect(transport.storyTopicEnabled(true)).rejects.toThrow('unavailable');
  await expect(transport.leaveReleases('other')).rejects.toThrow('Unknown release topic');
  await expect(transport.catalogTopicEnabled(false)).resolves.toBeUndefined();
});

// `more` beside `data` is let through, while a fourth member inside `data` is not. A binding of 15
// characters is refused; the one in `payload` has 18.
test.each<[string, HostValue, boolean]>([
  ['whole', { data: payload, opened: false, more: 1 }, true],
  ['not said whether it was opened', { data: payload }, false],
  ['a fourth member', { data: { ...payload, title: 'x' }, opened: true }, false],
  ['a short binding', { data: { ...payload, binding_id: 'a'.repeat(15) }, opened: true }, false],
  ['an unknown kind', { data: { ...payload, kind: 'product.updated' }, opened: true }, false],
])('an event of the phone: %s', (_, event, isGood) => {
  expect(PushEnvelope.fromNative(event) !== undefined).toBe(isGood);
});

test('the push client answers the phone, and refuses what it does not know', async () => {
  const phone = new Phone();
  await phone.transport.initialize();
  const messages: unknown[] = [];
  FirebaseMessaging.of(phone).onMessage.listen((message) => messages.push(message));
  expect(await phone.call('Messaging#onBackgroundMessage', {})).toBeNull();
  await expect(phone.call('Messaging#getToken', null)).rejects.toThrow(
    'Messaging#getToken has not been implemented',
  );
  // A title that is not text makes the whole message fail, and the listener hears nothing of it.
  await expect(phone.call('Messaging#onMessage', { notification: { title: 5 } })).rejects.toThrow();
  expect(messages).toEqual([]);
  await phone.call('Messaging#onMessage', { sentTime: '1000', notification: { title: 'a' } });
  expect(messages).toMatchObject([{ fields: { sentTime: 1000, notification: { title: 'a' } } }]);
  // The phone gives its permission as a number; 1 and 2 must come out as one of the two words that
  // `permission` accepts.
  for (const [status, isAllowed] of [
    [1, true],
    [2, true],
    [0, false],
    [5, false],
  ] as const) {
    phone.answers['Messaging#getNotificationSettings'] = { authorizationStatus: status };
    expect(await phone.transport.permission(false)).toBe(isAllowed);
  }
});

test('a message in the background goes to the handler that the phone names', async () => {
  const phone = new Phone();
  const heard: unknown[] = [];
  // Silences the console and counts what is written to it, since an unreadable message is reported
  // there and not to the phone.
  const broken = vi.spyOn(console, 'debug').mockImplementation(() => undefined);
  await dispatchBackgroundMessages(
    phone,
    new Map([[7, async (message) => void heard.push(message.fields.ttl)]]),
  );
  expect(phone.methods).toEqual(['MessagingBackground#initialized']);
  const call = (method: string, userCallbackHandle: number, ttl: HostValue) =>
    Promise.resolve(
      phone.handlers.get('zelvora/push-client/background')?.(method, {
        userCallbackHandle,
        message: { ttl },
      }),
    );
  const name = 'MessagingBackground#onMessage';
  // Both calls are answered with null, but the `ttl` that is text does not reach the handler and
  // leaves one debug entry instead.
  expect([await call(name, 7, 5), await call(name, 7, 'x')]).toEqual([null, null]);
  expect([heard, broken.mock.calls.length]).toEqual([[5], 1]);
  await expect(call(name, 8, 5)).rejects.toThrow('No such handler');
  await expect(call('other', 7, 5)).rejects.toThrow('other has not been implemented');
});
