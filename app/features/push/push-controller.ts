/*
 * Registers the session to be served with the shop for push, binds the phone to the id that comes
 * back, and passes on messages that carry this id. Auth changes, a new installation id, a
 * permission request or the retry timer lead to synchronize, which drops the binding at once and
 * queues a pass. A pass loads the journal, retires the registrations of other sessions, and then
 * connects or rests. Passes run one after another and share _target and _binding with synchronize,
 * so _isCurrent decides whether a pass may still go on.
 */
import { BackOff } from '../../base/back-off.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError, StateError } from '../../base/errors.ts';
import { Generation, type Run } from '../../base/generation.ts';
import type { JsonObject } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { within } from '../../base/time-limit.ts';
import { EventDeliveryGate } from '../../data/live/event-delivery-gate.ts';
import type { SecureStore } from '../../platform/platform.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import type { PushTransport } from './firebase-push-transport.ts';
import { PushBadge, type PushBinding } from './push-badge.ts';
import type { PushEnvelope } from './push-envelope.ts';
import { AuthPushGateway, type PushGateway, type PushRegistrationLease } from './push-gateway.ts';
import { PushJournal } from './push-journal.ts';
import { isInstallationId } from './push-registrations.ts';

export type PushStatus =
  'disabled' | 'connecting' | 'ready' | 'permissionRequired' | 'unavailable' | 'unsupported';

export interface PushControllerOptions {
  readonly auth: AuthController;
  readonly secureStore: SecureStore;
  readonly transport: PushTransport;
  /** The shop offers push. */
  readonly enabled: () => boolean;
  /** The shopper has agreed to order notices. */
  readonly consent: () => boolean;
  /** The shop keeps notifications for accounts, so that unread ones can be counted. */
  readonly notificationsEnabled: () => boolean;
  readonly receive: (envelope: PushEnvelope) => void;
  readonly clock?: Clock;
}

/**
 * Milliseconds, given to _within. The long permission limit applies only when the shopper is
 * asked, since a person may take a while to answer; a silent check gets callMs.
 */
const callMs = 12_000;
const permissionMs = 90_000;
const registrationMs = 45_000;

const messages: Readonly<Record<PushStatus, string | undefined>> = {
  unsupported: 'اعلان اختیاری Google روی این دستگاه در دسترس نیست.',
  connecting: 'در حال آماده‌سازی اعلان اختیاری…',
  permissionRequired: 'برای اعلان پس‌زمینه، اجازه اعلان را تأیید کنید.',
  unavailable: 'اعلان اختیاری فعلاً متصل نیست؛ ارتباط زنده فروشگاه مستقل است.',
  ready: 'این دستگاه برای دریافت اعلان‌های سفارش ثبت شده است.',
  disabled: undefined,
};

/** One attempt to have the shop and the phone agree on whose push messages come here. */
interface Pass {
  readonly run: Run;
  /** The session that is to be served; nothing when none is. */
  readonly session: string | undefined;
  readonly requestPermission: boolean;
}

/**
 * Order notices by push. No session is registered before the registrations of all earlier ones have ended
 * at the shop or run out, so that nobody reads another's notices.
 */
export class PushController extends ChangeNotifier {
  private readonly _options: PushControllerOptions;
  private readonly _transport: PushTransport;
  private readonly _clock: Clock;
  private readonly _gateway: PushGateway;
  private readonly _journal: PushJournal;
  private readonly _gate: EventDeliveryGate;
  private readonly _badge: PushBadge;
  private readonly _runs = new Generation();
  private readonly _passes = new SerialChain();
  private readonly _retries = new BackOff(5000, 300_000);
  private _retryTimer: Timer | undefined;
  private _hasStarted = false;
  /**
   * The session chosen by the latest synchronize. The journal reads it through a closure when it
   * decides which leases to keep.
   */
  private _target: string | undefined;
  /** Only while ready. */
  private _binding: PushBinding | undefined;
  private _hasTransport = false;
  private _status: PushStatus = 'disabled';

  constructor(options: PushControllerOptions) {
    super();
    const { auth, transport, secureStore, clock = systemClock } = options;
    this._options = options;
    this._transport = transport;
    this._clock = clock;
    this._gateway = new AuthPushGateway(auth);
    this._journal = new PushJournal({ clock, secureStore, target: () => this._target });
    this._gate = new EventDeliveryGate({ clock });
    this._badge = new PushBadge({
      clock,
      transport,
      countedBinding: () => (options.notificationsEnabled() ? this._liveBinding : undefined),
      request: (path) => auth.request('GET', path),
    });
    auth.addListener(() => void this.synchronize());
    transport.installationIds.listen((id) => {
      // Before ready there is no binding to compare with. The retry flag is needed because the
      // session is unchanged, and synchronize would otherwise return early.
      const isNew = this._status === 'ready' && id !== this._binding?.target;
      if (isNew) void this.synchronize({ retry: true });
    });
    transport.envelopes.listen((envelope) => this._receive(envelope));
    transport.accountHints.listen(() => this.refreshBadge());
  }

  get status(): PushStatus {
    return this._status;
  }

  /** The shop has not yet confirmed that an earlier registration has ended. */
  get cleanupPending(): boolean {
    return this._journal.cleanupPending;
  }

  get revocationPending(): boolean {
    return this.cleanupPending;
  }

  get message(): string | undefined {
    return this.cleanupPending
      ? 'نمایش اعلان متوقف است؛ قطع اتصال قبلی هنوز تأیید نشده است.'
      : messages[this._status];
  }

  /** Registers whoever is signed in and wants it, and ends all other registrations. Never fails. */
  async synchronize({
    requestPermission = false,
    retry = false,
  }: {
    requestPermission?: boolean;
    retry?: boolean;
  } = {}): Promise<void> {
    const session = this._wantedSession;
    // An unchanged session needs no new pass, but the caller still waits for the passes already
    // queued.
    if (this._hasStarted && session === this._target && !retry && !requestPermission) {
      await this._passes.idle();
      return;
    }
    this._retryTimer?.cancel();
    // A new session starts the delays afresh; a retry for the same one leaves the back-off where
    // it stands.
    if (session !== this._target) this._retries.reset();
    this._hasStarted = true;
    // From here to the queueing nothing is awaited, so no incoming message can meet the new target
    // together with the old binding.
    const pass = { run: this._runs.next(), session, requestPermission };
    this._target = session;
    this._binding = undefined;
    this._gate.clear();
    // Started here and not inside the pass, because an earlier pass may still hold the chain while
    // the phone has to stop at once. The pass only waits for the result.
    const cleared = this._clearBinding();
    this._status = session === undefined ? 'disabled' : 'connecting';
    const queued = this._passes.run(() => this._pass(pass, cleared));
    this.notifyListeners();
    await queued;
  }

  refreshBadge(): void {
    this._badge.refresh();
  }

  /** Runs a reading of the inbox, from which the count of unread notices is taken. */
  observeInbox(read: () => Promise<JsonObject>): Promise<JsonObject> {
    return this._badge.observe(read);
  }

  /** Whether the application may show this event itself, because the phone does not. */
  async claimForeground(eventId: string): Promise<boolean> {
    const binding = this._binding;
    if (!binding) return true;
    // A binding whose session is no longer served answers false. After the wait the same object
    // must still be live: synchronize drops it and a later registration makes a new one, so a late
    // answer for an old binding counts as false.
    if (this._liveBinding !== binding) return false;
    const isOurs = await this._within(callMs, this._transport.claimForeground(binding.id, eventId));
    return isOurs && this._liveBinding === binding;
  }

  private get _wantedSession(): string | undefined {
    const { enabled, consent } = this._options;
    const { session, expiresAt } = this._gateway;
    // Worked out anew on each reading, so a session stops being served when it runs out, without
    // any event. With expiresAt 1000 it is served at clock 999 and no longer at 1000.
    const isServed =
      enabled() && consent() && expiresAt !== undefined && expiresAt > this._clock.now() && session !== '';
    return isServed ? session : undefined;
  }

  /** The binding while its session is still the one to serve. */
  private get _liveBinding(): PushBinding | undefined {
    return this._binding && this._isServed(this._binding.session) ? this._binding : undefined;
  }

  private _isServed(session: string | undefined): boolean {
    // Compares with the last choice and with what would be chosen now. Undefined is never served,
    // so a pass for nobody is not current, and _show leaves the 'disabled' set by synchronize
    // alone.
    return session !== undefined && session === this._target && this._wantedSession === session;
  }

  /** Asked after every wait: a sign-out, another choice or a newer pass overtakes this one. */
  private _isCurrent({ run, session }: Pass): boolean {
    return !run.stale && this._isServed(session);
  }

  private _show(pass: Pass, status: PushStatus): void {
    if (!this._isCurrent(pass)) return;
    this._status = status;
    this.notifyListeners();
  }

  /** From now on the phone lets nothing in. */
  private _clearBinding(): Promise<void> {
    return this._transport.clearBinding().catch(() => undefined); // binding anew clears too
  }

  private async _pass(pass: Pass, cleared: Promise<void>): Promise<void> {
    const { _journal: journal } = this;
    try {
      await this._within(callMs, cleared);
      // A journal that can't be read throws and ends the pass as unavailable, because registering
      // without knowing the earlier entries would break the promised order.
      await journal.load();
      const lease = this._gateway.capture();
      // Kept before retiring, since an entry can be ended only with its session's lease; _connect
      // takes the lease from the journal too.
      if (lease) journal.keepLease(lease);
      await journal.retire(({ session }) => session !== pass.session);
      if (this._isCurrent(pass) && !journal.cleanupPending) await this._connect(pass);
      else await this._rest(pass);
    } catch {
      this._show(pass, 'unavailable');
    }
    // A pass that was overtaken, or that serves nobody, sets no timer; neither do 'unsupported'
    // and 'permissionRequired'.
    if (this._status !== 'unavailable' || !this._isCurrent(pass)) return;
    this._retryTimer = this._clock.after(this._retries.next(), () => void this.synchronize({ retry: true }));
  }

  /** Nobody is to be registered, or not yet. */
  private async _rest(pass: Pass): Promise<void> {
    if (pass.session === undefined && this._hasTransport) {
      this._hasTransport = false;
      await this._within(callMs, this._transport.unregister()).catch(() => undefined); // tried again next time
    }
    // Set without _show, as listeners are told below in any case: cleanupPending may have changed
    // although the status has not.
    if (this.cleanupPending && this._isCurrent(pass)) this._status = 'unavailable';
    this.notifyListeners();
  }

  private async _connect(pass: Pass): Promise<void> {
    const { requestPermission, session = '' } = pass;
    const transport = this._transport;
    if (!(await this._within(callMs, transport.initialize()))) {
      this._show(pass, 'unsupported');
      return;
    }
    // Set before the check below, so that a later pass for nobody unregisters the transport even
    // if this one stops here.
    this._hasTransport = true;
    if (!this._isCurrent(pass)) return;
    const patienceMs = requestPermission ? permissionMs : callMs;
    const isAllowed = await this._within(patienceMs, transport.permission(requestPermission));
    if (!this._isCurrent(pass)) return;
    if (!isAllowed) {
      this._show(pass, 'permissionRequired');
      return;
    }
    const target = await this._within(registrationMs, transport.register());
    if (!this._isCurrent(pass)) return;
    if (!isInstallationId(target)) throw new FormatError('Invalid installation identifier');
    const lease = this._journal.leaseOf(session);
    if (!lease) throw new StateError('Session unavailable');

    // If the installation id has changed, this session's entries for the old id must end before
    // the new one is registered.
    await this._journal.retire((known) => known.session === session && known.target !== target);
    if (this.cleanupPending) this._show(pass, 'unavailable');
    else if (this._isCurrent(pass)) await this._register(pass, lease, target);
  }

  private async _register(pass: Pass, lease: PushRegistrationLease, target: string): Promise<void> {
    const { session } = lease;
    const journal = this._journal;
    // The entry is saved before the shop is asked, so a registration whose answer gets lost can
    // still be ended by its id. The journal holds this same object, which is why retire can find
    // it by identity below.
    const registration = await journal.registrationOf(lease, target);
    let isBound = false;
    try {
      const id = await this._within(callMs, lease.register(target, registration.id));
      // Leaving here still runs the finally block, which retires what the shop has just
      // registered.
      if (!this._isCurrent(pass)) return;
      await this._within(callMs, this._transport.bind(id, lease.expiresAt));
      // The pass may have been overtaken while the phone was binding. The phone then holds a
      // binding that must not stay, so it is cleared again.
      isBound = this._isCurrent(pass);
      if (isBound) this._binding = { id, session, target };
      else void this._clearBinding();
    } finally {
      // Reached on failure, on timeout and when overtaken. An error from above then goes on to
      // _pass, which shows 'unavailable'.
      if (!isBound) await journal.retire((one) => one === registration);
    }
    if (!isBound) return;
    this._retries.reset();
    this._show(pass, 'ready');
    this.refreshBadge();
  }

  private _receive(envelope: PushEnvelope): void {
    const { eventId, kind, bindingId, opened } = envelope;
    const binding = this._liveBinding;
    // Also drops the message when no binding is live, since undefined never equals a message's id.
    if (binding?.id !== bindingId) return;
    // For session s1 a delivery has the scope 's1' and a tap 's1:opened', so the gate is asked
    // about the two separately.
    const scope = opened ? `${binding.session}:opened` : binding.session;
    if (this._gate.accept(eventId, kind, scope)) this._options.receive(envelope);
  }

  private _within<T>(limitMs: number, work: Promise<T>): Promise<T> {
    return within(this._clock, limitMs, work, 'Push did not answer in time');
  }
}
