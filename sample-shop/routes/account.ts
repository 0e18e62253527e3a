/*
 * Lets a signed-in shopper read and change the profile, report a device, list sessions and sign
 * out. Each route first asks the accounts who is calling, and what follows is bound to that
 * account. Answers that carry the profile are marked as not to be stored.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { changedAddresses } from '../state/profile-addresses.ts';

/** What a shopper may write in the profile; everything else in it is the shop's word. */
const writable = ['display_name', 'first_name', 'last_name', 'email'];
/** The client trusts only what no cache has kept. */
const fresh = { 'cache-control': 'no-store' };

/** What the shop wants to know of a phone. */
const phoneMembers = ['version_code', 'sdk_int', 'manufacturer', 'model', 'abi', 'ram_class', 'form_factor'];

/** The account of the signed-in shopper, and the devices on which it is open. */
export function accountRoutes(shop: Shop): void {
  const { accounts, router, events } = shop;
  shop.offer(() => ({ capabilities: { telemetry: true } }));

  router.api('GET', '/account/profile', (request) => {
    const { accountId } = accounts.require(request);
    const state = accounts.state(accountId);
    // A suspended account gets its state with the 403, so that the client can show why in place of
    // a profile.
    if (state.status !== 'active') {
      const message = 'این حساب فعلاً تعلیق شده است.';
      return jsonAnswer({ code: 'account_suspended', message, account_state: state }, 403, fresh);
    }
    const capabilities = accounts.capabilities(accountId);
    return jsonAnswer(
      { profile: accounts.profile(accountId), capabilities, account_state: state },
      200,
      fresh,
    );
  });

  router.api('PUT', '/account/profile', async (request) => {
    const { accountId } = accounts.require(request);
    const body = await request.json();
    // Members outside the list are dropped silently, not refused, so a client may send back the
    // whole profile it read.
    const changes: JsonObject = Object.fromEntries(
      Object.entries(body).filter(([key]) => writable.includes(key)),
    );
    // Addresses are compared with the present profile, which must therefore be read before the
    // update. They are spread last and win over a plain member of the same name.
    const addresses = changedAddresses(accounts.profile(accountId), body);
    const profile = accounts.updateProfile(accountId, { ...changes, ...addresses });
    // Published after the update: a client woken by it through the event route finds the new
    // profile when it reads again.
    events.publish('profile.updated', {}, { account: accountId });
    return jsonAnswer({ profile }, 200, fresh);
  });

  router.api('POST', '/account/device-report', async (request) => {
    accounts.require(request);
    const report = await request.json();
    // Missing and null both make a report incomplete, while 0 or an empty text counts as given.
    const isWhole = phoneMembers.every((name) => (report[name] ?? null) !== null);
    return isWhole ? jsonAnswer({ accepted: true }) : refusal(400, 'invalid_report');
  });

  router.api('GET', '/auth/sessions', (request) =>
    jsonAnswer({ items: accounts.sessions(accounts.require(request)) }),
  );

  router.api('POST', '/auth/logout', async (request) => {
    const { accountId, sessionId } = accounts.require(request);
    // Without a session_id the asking session itself is signed out; with one, another device can
    // be.
    const { session_id: other = sessionId } = await request.json();
    if (!accounts.signOut(accountId, String(other))) throw new BadRequest(404, 'session_not_found');
    return jsonAnswer({});
  });
}
