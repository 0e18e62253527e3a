import type { AuthSession } from '../../data/session/auth-session.ts';
import type { SessionStorage } from '../../data/session/session-storage.ts';
import type { OtpRequest } from './otp-request.ts';
import type { RegistrationFlow } from './registration-flow.ts';
import type { SignInSteps } from './sign-in-steps.ts';

/** A Google account that waits for a phone to be verified with it. */
export interface PhoneContinuation {
  readonly token: string;
  readonly expiresAt: number;
  /** The shop knows an account with this Google account. */
  readonly existingAccountDetected: boolean;
}

interface ContinuationOptions {
  readonly session: AuthSession;
  readonly steps: SignInSteps;
  readonly otp: OtpRequest;
  readonly registration: RegistrationFlow;
  readonly storage: SessionStorage;
}

/** Ties the phone steps to the Google sign-in that asked for them, when one did. */
export class GooglePhoneContinuation {
  held: PhoneContinuation | undefined;
  /** The time to verify the phone ran out: Google must be confirmed again. */
  expired = false;
  private readonly _session: AuthSession;
  private readonly _steps: SignInSteps;
  private readonly _otp: OtpRequest;
  private readonly _registration: RegistrationFlow;
  private readonly _storage: SessionStorage;

  constructor(options: ContinuationOptions) {
    this._session = options.session;
    this._steps = options.steps;
    this._otp = options.otp;
    this._registration = options.registration;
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

  /** Gives up whatever sign-in is under way beyond its first step; answers to its questions come too late. */
  async cancel(): Promise<void> {
    const wasPending = this.held !== undefined || this.expired || this._registration.grant !== undefined;
    this._steps.generation++;
    this.held = undefined;
    this.expired = false;
    if (wasPending) {
      this._otp.forget();
      this._registration.reset();
      await this.clearRecord();
    }
    this._session.changed();
  }

  clearRecord(): Promise<void> {
    return this._session.store(() => this._storage.clear());
  }

  private _lastsFor(ms: number): boolean {
    return this.held !== undefined && this.held.expiresAt - this._session.clock.now() > ms;
  }
}
