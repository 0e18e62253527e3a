import { parseInstant } from '../../base/instant.ts';
import { type JsonObject, objectMap } from '../../base/json.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { Channels } from '../../platform/platform.ts';

/** What the shop wants to find in a fresh proof, and until when. */
export interface GoogleChallenge {
  readonly id: string;
  readonly nonce: string;
  readonly expiresAt: number;
}

const channel = 'zelvora/platform';

/** Lets the phone ask the shopper to confirm the Google account anew. */
export class GooglePrompt {
  /** A question is open, or about to be. */
  isActive = false;
  private readonly _channels: Channels;
  private readonly _session: AuthSession;

  constructor(channels: Channels, session: AuthSession) {
    this._channels = channels;
    this._session = session;
  }

  /** Reads the shop's wish for a fresh proof; nothing when it is none that can be met. */
  readChallenge({ challenge_id: id, nonce, expires_at: expiry }: JsonObject): GoogleChallenge | undefined {
    const expiresAt = parseInstant(expiry);
    const isNamed = typeof id === 'string' && /^[A-Za-z0-9_-]{1,128}$/.test(id);
    const isBound = typeof nonce === 'string' && /^[A-Za-z0-9_-]{32,256}$/.test(nonce);
    if (!isNamed || !isBound || expiresAt === undefined) return undefined;
    return expiresAt > this._session.clock.now() ? { id, nonce, expiresAt } : undefined;
  }

  /** The shopper's proof with the nonce in it; nothing when none came. */
  async prove(serverClientId: string, nonce: string): Promise<string | undefined> {
    const answer = await this._channels.invoke(channel, 'reauthenticateGoogle', { serverClientId, nonce });
    const { idToken } = objectMap(answer);
    const isProof = typeof idToken === 'string' && idToken.length >= 1 && idToken.length <= 16_384;
    return isProof ? idToken : undefined;
  }

  /** Takes the question back. */
  cancel(): void {
    // Where nothing can be taken back, the answer is not waited for either.
    this._channels.invoke(channel, 'cancelGoogleReauthentication').catch(() => undefined);
  }
}
