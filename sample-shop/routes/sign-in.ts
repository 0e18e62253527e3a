import { randomBytes } from 'node:crypto';
import type { JsonObject } from '../../app/base/json.ts';
import { type Answer, jsonAnswer } from '../http/answer.ts';
import type { Handler } from '../http/router.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import type { PhoneCode } from '../state/phone-codes.ts';
import { registrationRoutes } from './registration.ts';

/** Signing in with a phone and the code that it receives; a Google account may wait to be linked with it. */
export function signInRoutes(shop: Shop): void {
  const { accounts, google, phoneCodes, switches, router } = shop;
  const offerAccount = registrationRoutes(shop);
  const answers = new WeakMap<PhoneCode, JsonObject>();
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
      // Whoever has lost the answer asks again, and gets the same session or the same right to an account.
      const known = answers.get(code);
      const accountId = accounts.byPhone(code.phone);
      if (known && (accountId === undefined || accounts.isOpen(known))) return jsonAnswer(known);
      if (accountId !== undefined && email !== undefined) accounts.linkGoogle(accountId, email);
      const answer =
        accountId === undefined ? offerAccount(code.phone) : accounts.signIn(accountId, body.device_name);
      answers.set(code, answer);
      return jsonAnswer(answer);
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
