/*
 * Gets a challenge from the shop, has the phone ask the shopper for a Google proof with the nonce
 * of that challenge, and sends the proof back with the challenge's id. `run` owns the busy state
 * and turns whatever goes wrong into a recorded failure and a message; `_prove` does the steps and
 * throws. After each wait a check compares the run and the session with those at the start, so a
 * late answer is not used once the shopper has cancelled or the session has changed.
 */
import { ConnectionError, TimeoutError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import { objectMap } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { AccountData } from '../../data/session/account-data.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import { HostError, NoHandlerError } from '../../platform/platform.ts';
import type { GooglePrompt } from './google-prompt.ts';
import type { SignInSteps } from './sign-in-steps.ts';

type Stage = 'challenge' | 'google' | 'verify' | 'storage';

/** Where a fresh proof of the Google account failed; holds nothing private. */
export interface ReauthenticationFailure {
  readonly stage: Stage;
  readonly code: string;
}

interface ReauthenticationOptions {
  readonly session: AuthSession;
  readonly steps: SignInSteps;
  readonly requests: AccountRequests;
  readonly data: AccountData;
  readonly googlePrompt: GooglePrompt;
  readonly googleServerClientId: () => string | undefined;
}

/** Proves to the shop, before something delicate, that the shopper still holds the linked Google account. */
export class GoogleReauthentication {
  /**
   * Describes the last run that began: cleared at its start, and left alone by a call that is
   * turned away before it.
   */
  failure: ReauthenticationFailure | undefined;
  private readonly _options: ReauthenticationOptions;
  private readonly _runs = new Generation();

  constructor(options: ReauthenticationOptions) {
    this._options = options;
  }

  /** True when the shop believes it. */
  async run(): Promise<boolean> {
    const { session, steps, googlePrompt } = this._options;
    const clientId = this._options.googleServerClientId();
    const { identity } = session;
    // Turned away without a message; the step that is under way keeps its own state.
    if (steps.busy || identity === undefined || clientId === undefined) return false;
    const run = this._runs.next();
    // The identity is the one from before the first request, so a sign-out or a change of account
    // during a wait ends the run like a cancellation.
    const check = () => {
      if (session.disposed || run.stale || session.identity !== identity) {
        throw new AuthFailure(403, 'تأیید حساب لغو شد.');
      }
    };
    let stage: Stage = 'challenge';
    const enter = (next: Stage) => {
      stage = next;
    };
    // Set for the whole run and not just for the open window, because `cancel` does nothing
    // without it; the request for the challenge can thus be given up too.
    googlePrompt.isActive = true;
    this.failure = undefined;
    steps.begin();
    try {
      await this._prove(clientId, identity, check, enter);
      googlePrompt.isActive = false;
      steps.end();
      return true;
    } catch (error) {
      const [code, message] = describe(error);
      this._record(stage, code);
      googlePrompt.isActive = false;
      steps.end(message);
      return false;
    }
  }

  /** Takes back the question that is open, if one is. */
  cancel(): void {
    const { googlePrompt } = this._options;
    if (!googlePrompt.isActive) return;
    // The run is ended first, so that it is stale even if the phone cannot close its window and a
    // proof still arrives.
    this._runs.end();
    googlePrompt.cancel();
  }

  /** `check` fails as soon as the proof is no longer wanted. */
  private async _prove(
    clientId: string,
    sessionId: string,
    check: () => void,
    enter: (stage: Stage) => void,
  ): Promise<void> {
    const { session, requests, data, googlePrompt } = this._options;
    const request = { body: { request_id: requestUuid() } };
    const challengeAnswer = await requests.request('POST', '/account/reauth/google/challenge', request);
    check();
    const challenge = googlePrompt.readChallenge(challengeAnswer);
    if (!challenge) throw new AuthFailure(502, 'درخواست تأیید حساب معتبر نیست.');

    enter('google');
    const idToken = await googlePrompt.prove(clientId, challenge.nonce);
    check();
    if (idToken === undefined) throw new AuthFailure(401, 'تأیید Google دریافت نشد.');
    // The shopper may have taken long over the window. A proof that comes exactly at `expiresAt`
    // is already too late and is not sent.
    if (challenge.expiresAt <= session.clock.now()) {
      throw new AuthFailure(403, 'زمان تأیید حساب پایان یافت. دوباره تلاش کنید.');
    }

    enter('verify');
    const answer = await requests.request('POST', '/account/reauth/google', {
      body: { id_token: idToken, challenge_id: challenge.id },
    });
    check();
    if (answer.reauthenticated !== true) {
      // The recorded code is `server_502`, as `describe` takes the status and not this code.
      throw new AuthFailure(502, 'پاسخ تأیید حساب معتبر نبود.', { code: 'invalid_reauth_response' });
    }

    enter('storage');
    // The identity from the start goes along, to tie the profile to the session that asked for it.
    await data.acceptLinkedProfile(objectMap(answer.profile), sessionId);
    check();
  }

  private _record(stage: Stage, code: string): void {
    // Codes can come from the phone or from the name of an error, so only short plain ones are
    // kept: "native_cancelled" stays, "native_net work" becomes "unknown". The shopper's message
    // is not affected.
    this.failure = { stage, code: /^[A-Za-z0-9_]{1,80}$/.test(code) ? code : 'unknown' };
    console.debug(`Zelvora Google reauth: ${this.failure.stage}/${this.failure.code}`);
  }
}

/** What to write down of a failure, and what to tell the shopper. */
function describe(error: unknown): readonly [code: string, message: string] {
  if (error instanceof HostError) {
    // Spelled with two l's here, while the account chooser reports "canceled".
    const isRefusal = error.code === 'cancelled';
    return [
      `native_${error.code}`,
      isRefusal ? 'تأیید حساب لغو شد.' : 'تأیید Google انجام نشد. دوباره تلاش کنید.',
    ];
  }
  if (error instanceof TimeoutError) {
    return ['timeout', 'ارتباط با فروشگاه زمان‌بر شد. اتصال را بررسی کنید و دوباره تلاش کنید.'];
  }
  if (error instanceof ConnectionError) {
    return ['connection_failed', 'ارتباط با فروشگاه برقرار نشد. اتصال مستقیم یا پروکسی را بررسی کنید.'];
  }
  if (error instanceof NoHandlerError) {
    return ['native_method_missing', 'تأیید Google در این نسخه اجرا نشد. برنامه را دوباره باز کنید.'];
  }
  // Also covers the failures thrown in this class, so a cancellation noticed by the check is
  // recorded as `server_403`.
  if (error instanceof AuthFailure) return [`server_${error.status}`, error.message];
  // Anything can be thrown: a `TypeError` gives "unexpected_TypeError", a bare string
  // "unexpected_string".
  const name = error instanceof Error ? error.name : typeof error;
  return [`unexpected_${name}`, 'تأیید حساب انجام نشد.'];
}
