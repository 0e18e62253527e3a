/*
 * Turns a verified phone into an account with a session. The returned function stores a grant
 * under a random token and hands that token out with the terms; the register route looks the grant
 * up, checks the body step by step, and finds or creates the account. The grant then remembers the
 * request that used it, so that a repeat is answered again and any other request is refused.
 */
import { randomBytes } from 'node:crypto';
import { instantText } from '../../app/base/instant.ts';
import { type JsonObject, objectMap } from '../../app/base/json.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';
import { PassingRecords } from '../state/passing-records.ts';

interface Grant {
  readonly phone: string;
  readonly expiresAt: number;
  /** The request that used it up, and may come again. */
  readonly used?: {
    /**
     * A repeat must match both this id and the whole serialized body.
     */
    readonly requestId: string;
    readonly content: string;
    readonly accountId: number;
  };
}

/**
 * Half an hour in milliseconds.
 */
const life = 1_800_000;

/**
 * Registration of an account for a verified phone. Phones that begin with 0919 are asked for no name.
 * Returns the function that makes the offer for a phone without an account.
 */
export function registrationRoutes(shop: Shop): (phone: string) => JsonObject {
  const { clock, database, accounts, google, router } = shop;
  const grants = new PassingRecords<Grant>(database, clock, 'registrations');
  // Phones are compared in international form: +989191112233 needs no name, +989121112233 does.
  const asksForName = (phone: string) => !phone.startsWith('+98919');

  router.api('POST', '/auth/register', async (request) => {
    const body = await request.json();
    const { registration_token: token, request_id: requestId } = body;
    // A missing token becomes the text "undefined", which cannot equal a real token of 43
    // characters.
    const key = String(token);
    const grant = grants.get(key);
    // The end is exclusive, and it holds for repeats as well.
    if (!grant || grant.expiresAt <= clock.now()) {
      return refusal(410, 'registration_expired', 'مهلت تأیید شماره تمام شده است. دوباره کد ورود بگیرید.');
    }
    const content = JSON.stringify(body);
    // This comes before the checks of the body, because a true repeat has already passed them.
    if (grant.used) {
      if (grant.used.requestId !== requestId || grant.used.content !== content) {
        return refusal(409, 'registration_used');
      }
      return jsonAnswer(accounts.signInOnce(key, grant.used.accountId, body.device_name));
    }
    const email = google.awaited(body.continuation_token);
    if (typeof requestId !== 'string') return refusal(400, 'invalid_request_id');
    if (body.terms_accepted !== true) return refusal(422, 'terms_required', 'شرایط حساب را بپذیرید.');
    const { display_name: name, username, passwordless_consent: consent } = objectMap(body.identity);
    const isNamed =
      typeof name === 'string' && name.trim() !== '' && typeof username === 'string' && consent === true;
    if (asksForName(grant.phone) && (!isNamed || username === 'zelvora')) {
      return refusal(422, 'supplied_identity_invalid', 'این نام کاربری را نمی‌توان گرفت. نام دیگری بنویسید.');
    }
    // Somebody with two codes may have opened it a moment ago.
    const accountId =
      accounts.byPhone(grant.phone) ?? accounts.create(grant.phone, isNamed ? name.trim() : '');
    if (email !== undefined && body.link_consent === true) accounts.linkGoogle(accountId, email);
    // Nothing is awaited between reading the grant and marking it, so two requests with one token
    // cannot both find it unused.
    grants.set(key, { ...grant, used: { requestId, content, accountId } });
    return jsonAnswer(accounts.signInOnce(key, accountId, body.device_name));
  });

  return (phone) => {
    const token = randomBytes(32).toString('base64url');
    const expiresAt = clock.now() + life;
    grants.set(token, { phone, expiresAt });
    // Spreading false adds nothing, so the offer to a 0919 phone has no identity_policy member at
    // all.
    return {
      registered: false,
      registration_token: token,
      expires_at: instantText(expiresAt),
      registration_method: 'phone',
      terms: {
        text: '<p>با ساختن حساب، <b>قوانین خرید و بازگرداندن کالا</b> را می‌پذیرید.</p>',
        label: 'شرایط حساب را می‌پذیرم',
        required: true,
      },
      ...(asksForName(phone) && {
        identity_policy: {
          credential_policy: 'otp_only',
          passwordless_consent_required: true,
          fields: ['username', 'display_name'],
        },
      }),
    };
  };
}
