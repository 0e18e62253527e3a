import { randomBytes } from 'node:crypto';
import type { JsonObject } from '../../app/base/json.ts';
import { type Answer, jsonAnswer } from '../http/answer.ts';
import type { Handler } from '../http/router.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { registrationRoutes } from './registration.ts';

/** Sign-in with a phone and a one-time code. A Google account may wait to be linked with it. */
export function signInRoutes(shop: Shop): void {
  const { accounts, google, phoneCodes, switches, router } = shop;
  const offerAccount = registrationRoutes(shop);
  const offers = new Map<string, JsonObject>();
  switches.declare({
    android_sms_unavailable: 'The shop cannot write messages that the phone reads by itself',
  });
  shop.offer(() => ({
    capabilities: { native_auth: true, customer_profile: true, android_sms_retriever: true },
  }));

  router.api(
    'POST',
    '/auth/otp/request',
    audited(async (request) => {
      const body = await request.json();
      google.awaited(body.continuation_token);
      return jsonAnswer(phoneCodes.request(body));
    }),
  );

  router.api(
    'POST',
    '/auth/otp/verify',
    audited(async (request) => {
      const body = await request.json();
      const email = google.awaited(body.continuation_token);
      if (email !== undefined && body.link_consent !== true) {
        throw new BadRequest(422, 'link_consent_required', 'اتصال Google به این شماره را تأیید کنید.');
      }
      const code = phoneCodes.check(body);
      const accountId = accounts.byPhone(code.phone);
      // Whoever has lost the answer asks again, and gets the same session or the same right to an account.
      if (accountId === undefined) {
        const offer = offers.get(code.id) ?? offerAccount(code.phone);
        offers.set(code.id, offer);
        return jsonAnswer(offer);
      }
      if (email !== undefined) accounts.linkGoogle(accountId, email);
      return jsonAnswer(accounts.signInOnce(code.id, accountId, body.device_name));
    }),
  );
}

/** Every answer of a sign-in step has a reference of its own, for the records of both sides. */
function audited(handler: Handler): Handler {
  return async (request): Promise<Answer> => {
    const reference = {
      'x-zelvora-auth-request': randomBytes(12).toString('hex'),
      'cache-control': 'no-store',
    };
    try {
      const answer = await handler(request);
      return { ...answer, headers: { ...answer.headers, ...reference } };
    } catch (error) {
      if (!(error instanceof BadRequest)) throw error;
      return { ...error.answer, headers: { ...error.answer.headers, ...reference } };
    }
  };
}
