/*
 * Trades an ID token from the phone's Google account for a session at the shop. A run claims
 * `steps`, gets a token, posts it, and hands the shop's answer to `accept`. If the shop wants a
 * fresher proof, the same run goes through a challenge and posts a second token. The generation
 * number ties the waits together: once it changes or the session is disposed, the run is over and
 * a session that still arrives goes to `unadopted`.
 */
import type { JsonObject } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { errorMessage } from '../../data/error-message.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import { HostError } from '../../platform/platform.ts';
import type { GoogleAccounts } from './google-accounts.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';
import type { GooglePrompt } from './google-prompt.ts';
import type { SignInSteps } from './sign-in-steps.ts';
import type { SignOut } from './sign-out.ts';
import type { UnadoptedLogins } from './unadopted-logins.ts';

interface GoogleSignInOptions {
  readonly session: AuthSession;
  readonly steps: SignInSteps;
  readonly requests: AccountRequests;
  readonly google: GooglePhoneContinuation;
  readonly googlePrompt: GooglePrompt;
  readonly signOut: Pick<SignOut, 'googleSignOut'>;
  readonly unadopted: UnadoptedLogins;
  readonly googleAccounts: GoogleAccounts;
  readonly googleServerClientId: () => string | undefined;
  readonly accept: (answer: JsonObject) => Promise<boolean>;
}

const deviceName = 'Zelvora Android';
const path = '/auth/google';

/** Signs in with a Google account of the phone. The shop may want a fresher proof, or a phone number with it. */
export class GoogleSignIn {
  private readonly _options: GoogleSignInOptions;
  /**
   * Holds the promise itself, so runs after a success reuse it and do not initialize again. Only a
   * failure empties it.
   */
  private _initialization: Promise<void> | undefined;

  constructor(options: GoogleSignInOptions) {
    this._options = options;
  }

  /** True when the shopper is signed in. */
  async run(): Promise<boolean> {
    const { session, steps, google, signOut, unadopted, accept } = this._options;
    const clientId = this._options.googleServerClientId();
    // The order counts: with a phone number pending, `beginPrivateAction` is not even called, and
    // `busy` is read only after it has agreed.
    if (session.kind === 'pending-phone' || !steps.beginPrivateAction()) return false;
    if (steps.busy || clientId === undefined) return false;
    let accepted = false;
    let message: string | undefined;
    steps.begin();
    try {
      await google.cancel();
      // Read after the cancel, so a change of generation during that wait does not count against
      // this run.
      const { generation } = steps;
      const isCurrent = () => !session.disposed && steps.generation === generation;
      // No account is chosen before this has settled. If it rejects, the run ends in the catch
      // below with a message.
      await signOut.googleSignOut;
      const idToken = isCurrent() ? await this._chooseAccount(clientId, isCurrent) : undefined;
      if (isCurrent() && idToken !== undefined) {
        const answer = await this._ask(idToken, clientId, isCurrent);
        // The answer may come after the run is over. By then the shop may have opened a session,
        // so it is handed on for discarding and not just dropped.
        if (isCurrent()) accepted = await accept(answer);
        else unadopted.discard(answer);
      }
    } catch (error) {
      message = errorMessage(error, 'ورود با Google انجام نشد.');
    }
    // Reached after success and failure alike, so `begin` is always matched. The message stays
    // undefined when nothing was thrown, as when the shopper backs out of choosing.
    steps.end(message);
    return accepted;
  }

  /** The proof of the account that the shopper has chosen; nothing when she thought better of it. */
  private async _chooseAccount(clientId: string, isCurrent: () => boolean): Promise<string | undefined> {
    const { googleAccounts } = this._options;
    // The handler rethrows, so this run still fails while the field is already free for the next
    // one.
    this._initialization ??= googleAccounts.initialize(clientId).catch((error: unknown) => {
      this._initialization = undefined; // the next try begins again
      throw error;
    });
    try {
      await this._initialization;
      const idToken = await googleAccounts.authenticate();
      // An empty token counts as none. A run that is over does not throw here, because `run`
      // ignores what it returns.
      if (!idToken && isCurrent()) throw new AuthFailure(401, 'تأیید Google دریافت نشد.');
      return idToken;
    } catch (error) {
      // Of the host's errors, `canceled` becomes undefined, which ends the run without a message,
      // and the others become a 503. Anything else passes unchanged.
      if (!(error instanceof HostError)) throw error;
      if (error.code === 'canceled') return undefined;
      throw new AuthFailure(503, 'ورود با Google انجام نشد. دوباره تلاش کنید.');
    }
  }

  /** Shows the proof to the shop, and a fresher one when it wants that. */
  private async _ask(idToken: string, clientId: string, isCurrent: () => boolean): Promise<JsonObject> {
    const { googlePrompt } = this._options;
    // Called after the waits below, so that a run that is over starts no further request or
    // prompt.
    const check = () => {
      if (!isCurrent()) throw new AuthFailure(403, 'ورود با Google لغو شد.');
    };
    try {
      return await this._post(path, { id_token: idToken, device_name: deviceName });
    } catch (error) {
      // Only this one code leads on to the challenge. Any other failure of the first post is
      // final.
      if (!(error instanceof AuthFailure) || error.body.code !== 'fresh_google_required') throw error;
    }
    check();
    const request = { request_id: requestUuid(), id_token: idToken };
    const challengeAnswer = await this._post(`${path}/challenge`, request);
    check();
    const challenge = googlePrompt.readChallenge(challengeAnswer);
    if (!challenge) throw new AuthFailure(502, 'درخواست تأیید تازه Google معتبر نیست.');
    // True just for the prompt and the post that follows. The `finally` resets it on a throw too.
    googlePrompt.isActive = true;
    try {
      const fresh = await googlePrompt.prove(clientId, challenge.nonce);
      check();
      // The time is read after the prompt, since the shopper may have taken long over it. The
      // limit itself is too late: with `expiresAt` 5000, a clock at 5000 is refused and one at
      // 4999 passes.
      if (fresh === undefined || challenge.expiresAt <= this._options.session.clock.now()) {
        throw new AuthFailure(401, 'تأیید تازه Google دریافت نشد. دوباره تلاش کنید.');
      }
      return await this._post(path, {
        id_token: fresh,
        challenge_id: challenge.id,
        device_name: deviceName,
      });
    } finally {
      googlePrompt.isActive = false;
    }
  }

  private _post(to: string, body: JsonObject): Promise<JsonObject> {
    return this._options.requests.request('POST', to, { authenticated: false, body });
  }
}
