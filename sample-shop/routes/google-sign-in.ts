/*
 * Registers the routes that turn a Google token into a session, and those with which a signed-in
 * shopper proves the Google account again. A client can first fetch a challenge, and its nonce is
 * then handed to the reading of the next token. Challenges live in a map inside the function, so
 * they belong to one shop object and are gone when it is. A known email gets a session and a
 * recorded proof, an unknown one a continuation token for registering by phone.
 */
import { randomBytes } from 'node:crypto';
import { instantText } from '../../app/base/instant.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/** A wish for a fresh proof. */
interface Challenge {
  readonly nonce: string;
  readonly expiresAt: number;
  /** Whose session asks; nobody's while somebody signs in. */
  readonly sessionId: string | undefined;
}

/**
 * Five minutes in milliseconds. A challenge made at 1,000,000 expires at 1,300,000 and is refused
 * from that very millisecond on, because readFresh compares with <=.
 */
const challengeLife = 300_000;

/** Sign-in with a Google account, and re-authentication with a fresh proof. */
export function googleSignInRoutes(shop: Shop): void {
  const { clock, accounts, google, proofs, router, switches } = shop;
  const challenges = new Map<string, Challenge>();
  switches.declare({ fresh_google_required: 'The shop wants Google to be confirmed anew' });
  shop.offer(() => ({
    capabilities: { google_auth: true },
    members: { auth: { google_server_client_id: google.clientId } },
  }));

  const challenge = (sessionId?: string) => {
    const id = randomBytes(16).toString('base64url');
    const made = {
      nonce: randomBytes(32).toString('base64url'),
      expiresAt: clock.now() + challengeLife,
      sessionId,
    };
    challenges.set(id, made);
    return jsonAnswer({ challenge_id: id, nonce: made.nonce, expires_at: instantText(made.expiresAt) });
  };
  /** Whose fresh proof it is; a challenge is good for one. */
  const readFresh = (body: JsonObject, sessionId?: string): string => {
    // A missing id becomes the text "undefined", which is no key of the map, so it ends in the
    // same 410 as an unknown one.
    const id = String(body.challenge_id);
    const asked = challenges.get(id);
    // Removed before the checks, so a failed try uses the challenge up too and the client must ask
    // for another.
    challenges.delete(id);
    // Sign-in passes no session and so fits only challenges made without one; a challenge made for
    // a session fits that session alone.
    if (!asked || asked.expiresAt <= clock.now() || asked.sessionId !== sessionId) {
      throw new BadRequest(410, 'google_challenge_expired', 'زمان تأیید Google تمام شد. دوباره تلاش کنید.');
    }
    return google.read(body.id_token, asked.nonce);
  };

  router.api('POST', '/auth/google', async (request) => {
    const body = await request.json();
    const isFresh = body.challenge_id !== undefined;
    const email = isFresh ? readFresh(body) : google.read(body.id_token);
    // Thanks to the short circuit the switch is taken only by a sign-in without a challenge; the
    // repeated, fresh one passes.
    if (!isFresh && switches.take('fresh_google_required')) {
      throw new BadRequest(403, 'fresh_google_required', 'حساب Google را دوباره تأیید کنید.');
    }
    const accountId = accounts.byGoogle(email);
    if (accountId !== undefined) {
      const answer = accounts.signIn(accountId, body.device_name);
      proofs.add(String(answer.session_id), 'google', email);
      return jsonAnswer(answer);
    }
    const { token, expiresAt } = google.await(email);
    return jsonAnswer({
      registered: false,
      identity_verification_required: true,
      continuation_token: token,
      continuation_expires_at: instantText(expiresAt),
      registration_method: 'phone',
      existing_account_detected: accounts.knowsEmail(email),
    });
  });

  router.api('POST', '/auth/google/challenge', async (request) => {
    google.read((await request.json()).id_token);
    return challenge();
  });

  router.api('POST', '/account/reauth/google/challenge', (request) =>
    challenge(accounts.require(request).sessionId),
  );

  router.api('POST', '/account/reauth/google', async (request) => {
    const { accountId, sessionId } = accounts.require(request);
    const email = readFresh(await request.json(), sessionId);
    // Accounts are compared, not emails: a Google account linked to another shopper, or to nobody,
    // gives a different value and a 403.
    if (accounts.byGoogle(email) !== accountId) {
      throw new BadRequest(403, 'other_google_account', 'این Google به حساب شما متصل نیست.');
    }
    proofs.add(sessionId, 'google', email);
    return jsonAnswer({ reauthenticated: true, profile: accounts.profile(accountId) });
  });
}
