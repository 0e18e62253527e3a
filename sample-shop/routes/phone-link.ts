/*
 * Lets a signed-in account take on a phone number in three steps. Eligibility tells whether a new
 * Google proof is needed, the request step demands that proof before it deals with a code, and the
 * verify step checks the code. A free number is linked at once; one owned by another account
 * becomes a pending review, which eligibility reports until the shopper turns to another phone.
 */
import { instantText } from '../../app/base/instant.ts';
import { type JsonObject, objectMap } from '../../app/base/json.ts';
import { jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { mergesAccounts } from './account-merge.ts';
import { googleSignInRoutes } from './google-sign-in.ts';

/** What the shopper can do, and nothing else. */
const waysOut = {
  merge_accounts: 'می‌توانید دو حساب را یکی کنید یا شمارهٔ دیگری بنویسید.',
  sign_in_phone: 'می‌توانید وارد آن حساب شوید یا شمارهٔ دیگری بنویسید.',
  closed: 'آن حساب فعلاً بسته است. شمارهٔ دیگری بنویسید یا با پشتیبانی گفت‌وگو کنید.',
};

/** Linking a phone to an account that was opened without one, which needs a recent re-authentication. */
export function phoneLinkRoutes(shop: Shop): void {
  const { accounts, phoneCodes, proofs, router } = shop;
  googleSignInRoutes(shop);
  shop.offer(() => ({ capabilities: { native_phone_verification: true } }));

  const isProven = (sessionId: string) => proofs.held(sessionId, 'google') !== undefined;
  /** What can be done about a phone that belongs to another account. */
  const resolution = (phone: string): JsonObject => {
    // An active owner with merging enabled gives the actions merge_accounts and try_another_phone.
    // If the owner is not active, "closed" only picks the message and trying another phone is the
    // sole action.
    const owner = accounts.byPhone(phone);
    const isOpen = owner !== undefined && accounts.state(owner).status === 'active';
    const way = !isOpen ? 'closed' : mergesAccounts(shop) ? 'merge_accounts' : 'sign_in_phone';
    return {
      title: 'این شماره حساب دیگری دارد',
      message: waysOut[way],
      allowed_actions: [...(isOpen ? [way] : []), 'try_another_phone'],
    };
  };

  router.api('GET', '/account/phone/eligibility', (request) => {
    const { accountId, sessionId } = accounts.require(request);
    // Both flags count only when they are exactly true, so a missing one reads as not verified or
    // not linked.
    const { phone_verified: verified, google_linked: google } = objectMap(
      accounts.profile(accountId).identity,
    );
    const until = proofs.last(sessionId, 'google')?.until;
    // The resolution is worked out anew on each read, so it follows the present state of the other
    // account.
    const review = accounts.reviewed(accountId);
    return jsonAnswer({
      reauthentication_required: verified !== true && !isProven(sessionId),
      phone_verified: verified === true,
      methods: google === true ? ['google'] : [],
      ...(until !== undefined && { verified_until: instantText(until) }),
      ...(review && {
        pending_resolution: {
          status: 'review_required',
          challenge_id: review.id,
          phone: review.phone,
          resolution: resolution(review.phone),
        },
      }),
    });
  });

  router.api('POST', '/account/phone/request', async (request) => {
    const { accountId, sessionId } = accounts.require(request);
    if (!isProven(sessionId))
      throw new BadRequest(403, 'reauth_required', 'ابتدا حساب خود را دوباره تأیید کنید.');
    const answer = phoneCodes.request(await request.json());
    // Stands after the code request, so if that throws, the pending review stays.
    accounts.review(accountId, undefined); // the shopper has turned to another phone
    return jsonAnswer(answer);
  });

  router.api('POST', '/account/phone/verify', async (request) => {
    const { accountId, sessionId } = accounts.require(request);
    const { id, phone } = phoneCodes.check(await request.json());
    // The proof is recorded before ownership is looked at, because the code shows control of the
    // number whoever owns it.
    proofs.add(sessionId, 'phone', phone);
    const owner = accounts.byPhone(phone);
    if (owner === undefined || owner === accountId) {
      return jsonAnswer({ status: 'linked', profile: accounts.linkPhone(accountId, phone) });
    }
    // The id from the checked code goes into the review, and eligibility reports the review's id
    // as challenge_id.
    accounts.review(accountId, phone, id);
    return jsonAnswer({ status: 'review_required', resolution: resolution(phone) });
  });
}
