/*
 * Runs the real push controller against a scene that plays the shop, the account, the secure store
 * and the phone. What the controller asks of the shop and phone goes into `log`, and its journal
 * of registrations can be read back from the store. Tests change fields of the scene in
 * mid-course, wait with `synchronize`, and advance the fake clock to reach the next attempt.
 * Together they hold the controller to one rule: an earlier registration is ended or has run out
 * before another session or installation gets one.
 */
import { expect, test } from 'vitest';
import { Broadcast } from '../../base/broadcast.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import type { PushSessionLease } from '../../data/session/push-session-lease.ts';
import type { SecureStore } from '../../platform/platform.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import type { PushTransport, UnreadCount } from './firebase-push-transport.ts';
import { PushController } from './push-controller.ts';
import { PushEnvelope } from './push-envelope.ts';

/**
 * Where the controller keeps its journal in the secure store.
 */
const key = 'zelvora.optional-push-operations';
const target = 'installation-0123456789';
const binding = 'binding-0123456789';
const day = 86_400_000;

/** The controller with a phone, a shop and a store that do as the test says. */
class Scene {
  readonly clock = new FakeClock();
  readonly stored = new Map<string, string>();
  /** What the shop and the phone were asked, in order. */
  readonly log: string[] = [];
  readonly received: PushEnvelope[] = [];
  readonly counts: UnreadCount[] = [];
  readonly reads: string[] = [];
  /**
   * Who is signed in; undefined means nobody.
   */
  session: string | undefined = 'sara';
  consent = true;
  hint: string | undefined;
  inbox: JsonObject = { items: [], unread_count: 0 };
  answer: JsonObject = { status: 'active', binding_id: binding };
  /**
   * Awaited before the log entry, so a revocation that fails leaves no trace in `log`. With
   * `registered` it is the other way round: the attempt is logged first.
   */
  revokes = async (): Promise<void> => undefined;
  registered = async (): Promise<void> => undefined;
  /** For which registration the phone lets messages in. */
  bound: string | undefined = 'of an earlier start';
  /**
   * `satisfies` checks the fake against the interface but keeps its own type, so tests can replace
   * single methods and read its broadcasts.
   */
  readonly transport = {
    installationIds: new Broadcast<string>(),
    envelopes: new Broadcast<PushEnvelope>(),
    accountHints: new Broadcast(),
    initialize: async () => true,
    register: async () => target,
    unregister: async () => void this.log.push('unregister'),
    permission: async () => true,
    bind: async (id: string) => {
      this.bound = id;
      this.log.push('bind');
    },
    // Changes `bound` without a log entry, so the expected logs below leave clearings out.
    clearBinding: async () => void (this.bound = undefined),
    setUnread: async (count: UnreadCount) => void this.counts.push(count),
    activeOrderHint: async () => this.hint,
    claimForeground: async (): Promise<boolean> => true,
  } satisfies PushTransport;
  readonly auth = Object.assign(new ChangeNotifier(), {
    request: async (_method: string, path: string) => {
      this.reads.push(path);
      return this.inbox;
    },
    createPushSessionLease: () => this._lease(),
  });
  readonly push: PushController;

  constructor(journal?: string) {
    // Stored before the controller exists, as if left by an earlier run of the app.
    if (journal !== undefined) this.stored.set(key, journal);
    // Defined as getters here because `Object.assign` would read a getter once and copy its value;
    // the controller has to see the session change.
    Object.defineProperties(this.auth, {
      hasAccount: { get: () => this.session !== undefined },
      sessionId: { get: () => this.session },
      expiresAt: { get: () => this.clock.now() + day },
    });
    this.push = new PushController({
      auth: this.auth as unknown as AuthController,
      secureStore: {
        read: async (name: string) => this.stored.get(name),
        write: async (name: string, text: string) => void this.stored.set(name, text),
      } as unknown as SecureStore,
      transport: this.transport,
      clock: this.clock,
      enabled: () => true,
      consent: () => this.consent,
      notificationsEnabled: () => true,
      receive: (envelope) => this.received.push(envelope),
    });
  }

  get journal(): JsonObject[] {
    // A store without the key reads as an empty journal.
    return JSON.parse(this.stored.get(key) ?? '[]') as JsonObject[];
  }

  async signIn(session: string | undefined): Promise<void> {
    this.session = session;
    this.auth.notifyListeners();
    await this.push.synchronize();
  }

  private _lease(): PushSessionLease | undefined {
    // Kept for the life of the lease, so a lease made for sara still logs 'revoke sara' after mina
    // has signed in.
    const { session } = this;
    if (session === undefined) return undefined;
    return {
      sessionId: session,
      expiresAt: this.clock.now() + day,
      register: async (_target: string, id: string) => {
        this.log.push(`register ${session}`);
        await this.registered();
        // The id is the one that the controller chose; `answer` adds the status and the binding.
        return { registration_id: id, ...this.answer };
      },
      revoke: async () => {
        await this.revokes();
        this.log.push(`revoke ${session}`);
      },
    } as unknown as PushSessionLease;
  }
}

/**
 * The event is the same each time, so two envelopes with equal arguments are duplicates to the
 * controller.
 */
const envelope = (opened: boolean, bindingId = binding) => {
  const read = PushEnvelope.parse(
    { event_id: 'wp-panel:41', binding_id: bindingId, kind: 'order.updated' },
    opened,
  );
  if (!read) throw new Error('Not an envelope');
  return read;
};

test('one session is served, and the one before is ended first', async () => {
  const scene = new Scene();
  const { push } = scene;
  // Two calls at once must lead to one registration and one binding.
  await Promise.all([push.synchronize(), push.synchronize()]);
  expect([push.status, scene.log]).toEqual(['ready', ['register sara', 'bind']]);
  expect(scene.journal).toMatchObject([{ session: 'sara', target, retired: false }]);
  // Pins the exact members and their order, so nothing else, such as the binding id, slips into
  // the store.
  expect(Object.keys(scene.journal[0] ?? {})).toEqual(['id', 'session', 'target', 'expiry', 'retired']);
  await scene.signIn('mina');
  await push.synchronize({ retry: true });
  // After the first two entries: sara is ended before mina is registered, and the retry registers
  // mina again without ending her session first.
  expect(scene.log.slice(2)).toEqual(['revoke sara', 'register mina', 'bind', 'register mina', 'bind']);
  await scene.signIn(undefined);
  expect([push.status, scene.journal, scene.log.slice(-2)]).toEqual([
    'disabled',
    [],
    ['revoke mina', 'unregister'],
  ]);
});

test('a registration that cannot be ended keeps new ones away until it has run out', async () => {
  // Belongs to a session that is no longer signed in. The scene gives leases for the present
  // session only, so this registration can't be revoked and has to run out.
  const record = {
    id: '0'.repeat(36),
    session: 'gone',
    target,
    expiry: '2026-12-30T08:01:00Z',
    retired: false,
  };
  const scene = new Scene(JSON.stringify([record]));
  await scene.push.synchronize();
  // The log is empty: while the old record stands, sara is not even offered to the shop.
  expect([scene.push.status, scene.push.cleanupPending, scene.log]).toEqual(['unavailable', true, []]);
  expect(scene.push.message).toContain('قطع اتصال قبلی');
  // By now the expiry has passed. The old record is gone from the journal and sara's takes its
  // place, with no call from the test.
  await scene.clock.advance(80_000);
  expect([scene.push.status, scene.push.cleanupPending]).toEqual(['ready', false]);
  expect(scene.journal).toMatchObject([{ session: 'sara' }]);
});

test('an installation with a new id waits until the old one is ended, and tries again', async () => {
  const scene = new Scene();
  await scene.push.synchronize();
  // The old installation can't be ended for now, so the new id has to wait although the phone
  // already has it.
  scene.revokes = () => Promise.reject(new Error('offline'));
  scene.transport.register = async () => 'another-installation';
  scene.transport.installationIds.add('another-installation');
  await scene.push.synchronize();
  expect(scene.push.status).toBe('unavailable');
  scene.revokes = async () => undefined;
  // The next attempt comes by itself after five seconds, and this time the revocation succeeds.
  await scene.clock.advance(5000);
  expect(scene.push.status).toBe('ready');
  expect(scene.journal).toMatchObject([{ target: 'another-installation', retired: false }]);
});

test('what the phone lets in ends with each new try; a registration that failed is ended, and replaced later', async () => {
  const scene = new Scene();
  const { push } = scene;
  await push.synchronize();
  const [former] = scene.journal;
  scene.registered = () => Promise.reject(new Error('offline'));
  // The same failing function serves both, so the new try fails and so does the attempt to clean
  // up after it.
  scene.revokes = scene.registered;
  await push.synchronize({ retry: true });
  // Sent for the binding that held until now. It must not be received, because the retry has
  // already ended that binding.
  scene.transport.envelopes.add(envelope(true));
  expect([push.status, push.cleanupPending, scene.bound, scene.received]).toEqual([
    'unavailable',
    true,
    undefined,
    [],
  ]);
  // The entry stays as it was except for `retired`, so the controller still knows what it has to
  // end.
  expect(scene.journal).toEqual([{ ...former, retired: true }]);

  scene.registered = async () => undefined;
  scene.revokes = scene.registered;
  await scene.clock.advance(5000);
  expect([push.status, scene.bound, scene.journal.length]).toEqual(['ready', binding, 1]);
  // The retired registration is not taken up again; its successor has an id of its own.
  expect(scene.journal[0]?.id).not.toBe(former?.id);
});

// The first text is a valid empty list, refused for its length alone: 16,384 spaces and two
// brackets make 16,386 characters. The second has nine entries.
test.each([
  ['too long', `[${' '.repeat(16_384)}]`],
  ['too many', JSON.stringify(Array(9).fill({}))],
  ['no list', '{}'],
])('a journal that is %s is left as it is, and read again later and later', async (_, journal) => {
  const scene = new Scene(journal);
  await scene.push.synchronize();
  // The refused text is still there unchanged; overwriting it would lose registrations that may
  // yet have to be ended.
  expect([scene.push.status, scene.stored.get(key)]).toEqual(['unavailable', journal]);
  scene.stored.set(key, '[]');
  // The second attempt is due at 5000 ms exactly: nothing at 4999, ready one millisecond later.
  await scene.clock.advance(4999);
  expect(scene.push.status).toBe('unavailable');
  await scene.clock.advance(1);
  expect(scene.push.status).toBe('ready');
});

test('a registration that the shop has not confirmed is ended at once', async () => {
  const scene = new Scene();
  scene.answer = { status: 'pending', binding_id: binding };
  await scene.push.synchronize();
  // No 'bind' between the two entries: the phone doesn't let messages in for a registration that
  // is merely pending.
  expect([scene.push.status, scene.log, scene.journal]).toEqual([
    'unavailable',
    ['register sara', 'revoke sara'],
    [],
  ]);
});

test('who signs out while the shop is asked is not registered in the end', async () => {
  const scene = new Scene();
  // Signs out while the shop is still answering. It replaces itself first, so this happens once.
  scene.registered = async () => {
    scene.registered = async () => undefined;
    scene.session = undefined;
    scene.auth.notifyListeners();
  };
  await scene.push.synchronize();
  await scene.push.synchronize();
  expect([scene.push.status, scene.journal]).toEqual(['disabled', []]);
  // The shop's late answer is not bound. The registration is revoked, and then the phone's own is
  // ended as well.
  expect(scene.log).toEqual(['register sara', 'revoke sara', 'unregister']);
});

test('a message is handed on once as it comes and once as it is opened, for its own binding only', async () => {
  const scene = new Scene();
  const { envelopes } = scene.transport;
  // Comes before a binding holds, so it is dropped and does not count as the first delivery below.
  envelopes.add(envelope(false));
  await scene.push.synchronize();
  // Of these four, one passes as it came and one as opened; the repeats are held back.
  for (const opened of [false, false, true, true]) envelopes.add(envelope(opened));
  envelopes.add(envelope(false, 'another-binding-0123'));
  expect(scene.received.map(({ opened }) => opened)).toEqual([false, true]);
});

test('the phone hears how many notices are unread, and what its own notice should say', async () => {
  const scene = new Scene();
  scene.hint = 'wp-panel:41';
  const item = {
    event_id: 'wp-panel:41',
    kind: 'order.updated',
    read: false,
    order_id: 3,
    created_at: '2026-12-30T08:00:00Z',
    status: 'shipped',
  };
  scene.inbox = { items: [item], unread_count: 1 };
  await scene.push.synchronize();
  // Lets the count that follows the binding run to its end.
  await scene.clock.advance(0);
  // The phone shows event 41, so the page asked for is the single notice before 42, which is that
  // very one.
  expect(scene.reads).toEqual(['/account/notifications?before=42&limit=1']);
  expect(scene.counts).toMatchObject([
    {
      unreadCount: 1,
      eventId: 'wp-panel:41',
      expectedHint: 'wp-panel:41',
      orderNotice: { status: 'shipped' },
    },
  ]);
  // Counts that the phone must not get: a negative one, 2,147,483,648, which is one above the
  // highest allowed, and a page without a list.
  const unreadable: JsonObject[] = [
    { items: [], unread_count: -1 },
    { items: [], unread_count: 2 ** 31 },
    { unread_count: 1 },
  ];
  for (const page of unreadable) {
    // The caller gets its page back untouched even when the badge can't use it.
    expect(await scene.push.observeInbox(async () => page)).toBe(page);
  }
  expect(scene.counts).toHaveLength(1);

  // A phone that does not say what it shows keeps nobody waiting.
  scene.transport.activeOrderHint = () => new Promise(() => undefined);
  const reading = scene.push.observeInbox(async () => scene.inbox);
  // The wait for the hint ends after 250 ms, and the page is then handed over without it.
  await scene.clock.advance(250);
  expect(await reading).toBe(scene.inbox);
  // A reading that fails is the caller's concern: the error passes through and is not swallowed by
  // the badge.
  await expect(scene.push.observeInbox(() => Promise.reject(new Error('offline')))).rejects.toThrow(
    'offline',
  );
});
