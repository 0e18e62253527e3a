import type { Timer } from '../../base/clock.ts';
import { FormatError, StateError } from '../../base/errors.ts';
import { instantText, parseInstant } from '../../base/instant.ts';
import { type JsonObject, objectMap } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { SessionStorage } from '../../data/session/session-storage.ts';
import type { GoogleReauthentication } from './google-reauthentication.ts';
import type { OtpRequest } from './otp-request.ts';
import type { RegistrationFlow } from './registration-flow.ts';
import type { SignInSteps } from './sign-in-steps.ts';

/** A Google account that waits for a phone to be verified with it. */
export interface PhoneContinuation {
  readonly token: string;
  /** In milliseconds since 1970. */
  readonly expiresAt: number;
  /** The shop knows an account with this Google account. */
  readonly existingAccountDetected: boolean;
}

interface ContinuationOptions {
  readonly session: AuthSession;
  readonly steps: SignInSteps;
  readonly otp: OtpRequest;
  readonly registration: RegistrationFlow;
  readonly reauthentication: GoogleReauthentication;
  readonly storage: SessionStorage;
}

const longestLife = 660_000;
const longestToken = 20_000;
const longestRecord = 65_536;
const expiredRecord = JSON.stringify({ version: 1, expired: true });

/**
 * The Google sign-in that waits for a phone to be verified, if there is one. Its record lets the phone steps, and a
 * registration with or without Google, go on after a restart.
 */
export class GooglePhoneContinuation {
  held: PhoneContinuation | undefined;
  /** The time to verify the phone ran out: Google must be confirmed again. */
  expired = false;
  private readonly _session: AuthSession;
  private readonly _steps: SignInSteps;
  private readonly _otp: OtpRequest;
  private readonly _registration: RegistrationFlow;
  private readonly _reauthentication: GoogleReauthentication;
  private readonly _storage: SessionStorage;
  private _expiryTimer: Timer | undefined;

  constructor(options: ContinuationOptions) {
    this._session = options.session;
    this._steps = options.steps;
    this._otp = options.otp;
    this._registration = options.registration;
    this._reauthentication = options.reauthentication;
    this._storage = options.storage;
  }

  /** Time is left to check a code. */
  get linkReady(): boolean {
    return this._lastsFor(0);
  }

  /** Time is left to ask for a code and to check it. */
  get requestReady(): boolean {
    return this._lastsFor(60_000);
  }

  /** Whether a phone step may go on; says why when it may not. */
  allows({ consent, startingOtp = false }: { consent?: boolean; startingOtp?: boolean } = {}): boolean {
    if (!this.held && !this.expired) return true;
    if (!this.linkReady || (startingOtp && !this.requestReady)) {
      return this._steps.refuse('برای ادامه اتصال حساب، Google را دوباره تأیید کنید.');
    }
    if (consent === false) {
      return this._steps.refuse('برای ادامه، اتصال Google به حساب شماره همراه را تأیید کنید.');
    }
    return true;
  }

  /** The shop knows the Google account, and wants to know a phone with it. */
  async accept(answer: JsonObject): Promise<void> {
    const now = this._session.clock.now();
    const { continuation_token: token, registration_method: method } = answer;
    const expiresAt = parseInstant(answer.continuation_expires_at) ?? 0;
    if (!isToken(token) || expiresAt <= now || expiresAt > now + longestLife || method !== 'phone') {
      throw new AuthFailure(502, 'ادامه تأیید Google معتبر نیست. دوباره تلاش کنید.');
    }
    const generation = ++this._steps.generation;
    const isCurrent = () => !this._session.disposed && this._steps.generation === generation;
    this.held = { token, expiresAt, existingAccountDetected: answer.existing_account_detected === true };
    this.expired = false;
    this._otp.forget();
    this._registration.reset();
    try {
      await this.save();
    } catch (error) {
      if (isCurrent()) {
        this.held = undefined;
        this.expired = true;
      }
      throw error;
    }
    if (!isCurrent()) return;
    this.scheduleExpiry();
    this._steps.error = undefined;
  }

  /**
   * Gives up whatever sign-in is under way beyond its first step; answers to its questions come too late. The caller
   * notifies.
   */
  async cancel(): Promise<void> {
    this._reauthentication.cancel();
    const wasPending = this.held !== undefined || this.expired || this._registration.grant !== undefined;
    this._steps.generation++;
    this._expiryTimer?.cancel();
    this.held = undefined;
    this.expired = false;
    if (!wasPending) return;
    this._otp.forget();
    this._registration.reset();
    await this.clearRecord();
  }

  /** Writes down how far the sign-in has come, unless it has gone on or ended before its turn comes. */
  async save(): Promise<void> {
    const { _steps: steps, _registration: registration } = this;
    if (!this.held && !registration.grant) return;
    const { generation } = steps;
    const { draftRevision } = registration;
    const text = JSON.stringify(this._record());
    await this._session.store(async () => {
      if (this._session.disposed || steps.generation !== generation) return;
      if (registration.draftRevision !== draftRevision) return;
      if (text.length > longestRecord) throw new FormatError('The record of the sign-in is too long');
      await this._storage.write(text);
      if ((await this._storage.read()) !== text) throw new StateError('Continuation storage readback failed');
    });
  }

  clearRecord(): Promise<void> {
    return this._session.store(() => this._storage.clear());
  }

  /** Goes on where the last run ended, unless another sign-in has begun meanwhile. */
  async restore(): Promise<void> {
    const { _steps: steps, _otp: otp, _registration: registration } = this;
    const { generation } = steps;
    const isUntouched = this._session.watchSignIns();
    let isRegistration = false;
    try {
      const text = await this._session.store(() => this._storage.read());
      const hasBegun = steps.busy || steps.generation !== generation || otp.requestId !== undefined;
      if (text === undefined || hasBegun || !isUntouched()) return;
      if (text.length > longestRecord) throw new FormatError('The record of the sign-in is too long');
      const record = objectMap(JSON.parse(text));
      isRegistration = record.kind === 'registration';
      if (isRegistration && record.version === 1) this._restoreRegistration(record);
      else if (record.expired === true) this.expired = true;
      else this._restoreContinuation(record);
    } catch {
      otp.forget();
      registration.reset();
      this.expired = !isRegistration;
      steps.error = isRegistration
        ? 'اطلاعات ثبت‌نام خوانده نشد. شماره همراهتان را دوباره تأیید کنید.'
        : 'ادامه ورود از ذخیره امن خوانده نشد. Google را دوباره تأیید کنید.';
      if (isRegistration) this._tidyRecord();
    }
    this._session.changed();
  }

  /** The time to open an account for a verified phone has run out. */
  registrationExpired(): void {
    if (this.held)
      this.save().catch(() => undefined); // an old record is recognised by its own times
    else this._tidyRecord();
    this._session.changed();
  }

  scheduleExpiry(): void {
    this._expiryTimer?.cancel();
    if (!this.held) return;
    const { clock } = this._session;
    this._expiryTimer = clock.after(this.held.expiresAt - clock.now(), () => {
      this._steps.generation++;
      this._otp.challenge = undefined;
      this._registration.reset();
      this._expire();
      this._session.changed();
    });
  }

  dispose(): void {
    this._expiryTimer?.cancel();
  }

  private _lastsFor(ms: number): boolean {
    return this.held !== undefined && this.held.expiresAt - this._session.clock.now() > ms;
  }

  private _record(): JsonObject {
    const { held, _registration: registration } = this;
    const head: JsonObject = held
      ? {
          token: held.token,
          expires_at: instantText(held.expiresAt),
          existing_account_detected: held.existingAccountDetected,
        }
      : { kind: 'registration', expires_at: registration.grant?.expires_at ?? null };
    return { version: 1, ...head, ...this._otp.journal(), ...registration.journal() };
  }

  private _restoreRegistration(record: JsonObject): void {
    this._registration.restoreJournal(record, undefined);
    if (this._registration.ready) this._otp.restoreJournal(record, this._session.clock.now());
    else this._tidyRecord();
  }

  private _restoreContinuation(record: JsonObject): void {
    const now = this._session.clock.now();
    const { version, token, existing_account_detected: existing } = record;
    const expiresAt = parseInstant(record.expires_at);
    if (version !== 1 || !isToken(token) || expiresAt === undefined) throw new FormatError('No continuation');
    if (expiresAt <= now) {
      this._expire();
      return;
    }
    this._otp.restoreJournal(record, now);
    this._registration.restoreJournal(record, token);
    this.held = { token, expiresAt, existingAccountDetected: existing === true };
    this.scheduleExpiry();
  }

  private _expire(): void {
    this.held = undefined;
    this.expired = true;
    // Should that fail, the old record says by its own time that it has expired.
    this._session.store(() => this._storage.write(expiredRecord)).catch(() => undefined);
  }

  /** What it would leave behind expires by itself. */
  private _tidyRecord(): void {
    this.clearRecord().catch(() => undefined);
  }
}

function isToken(value: unknown): value is string {
  return typeof value === 'string' && value.length >= 1 && value.length <= longestToken;
}
