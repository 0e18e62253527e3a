/*
 * Signs shoppers in through two messengers. For Telegram a client begins a login, polls its status
 * and exchanges it once approved; for Bale it prepares a login, opens the bot's link and completes
 * it with the code received there. The open logins are kept by shop.bots and are found again by
 * their id and the verifier that belongs to the code challenge. Both ways mark the login as
 * consumed before a session is made, so it serves for one sign-in.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { NativeMessenger } from '../../app/features/sign-in/native-messenger.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { botPages } from './bot-pages.ts';

/** The site's own answers are for one shopper only, and no cache may keep them. */
const confidential = { 'cache-control': 'private, no-store' };
const federated = '/wp-json/zelvora/v1/federated-login';

/** Signing in through the shop's bots: on Telegram by a confirmation, on Bale by a code that the bot hands out. */
export function messengerSignInRoutes(shop: Shop): void {
  const { accounts, bots, router, switches } = shop;
  const { telegram, bale } = NativeMessenger;
  botPages(shop);
  switches.declare({
    federation_unavailable: 'The shop cannot sign in with codes from bots now',
    federation_rate_limit: 'Too many tries with codes from bots',
  });
  shop.offer(() => ({
    capabilities: {
      messaging_login: bots.offer(telegram),
      messaging_login_browser_code: bots.offer(bale),
    },
  }));

  router.api('POST', '/auth/messaging/begin', async (request) => {
    const { provider, code_challenge: codeChallenge } = await request.json();
    if (provider !== telegram.name) {
      throw new BadRequest(409, 'messaging_login_unavailable', 'ورود با این پیام‌رسان ممکن نیست.');
    }
    const login = bots.expectAnswer(telegram, String(codeChallenge));
    return jsonAnswer({
      challenge_id: login.id,
      provider,
      start_parameter: login.start,
      comparison_code: login.comparisonCode ?? '',
      expires_in: 180,
      poll_after: 2,
    });
  });

  const find = (body: JsonObject) => {
    const login = bots.find(body.challenge_id, body.code_verifier);
    // A login without a comparison code is treated like an unknown one, for status and exchange
    // alike.
    if (login?.comparisonCode) return login;
    throw new BadRequest(403, 'messaging_login_invalid', 'این درخواست ورود شناخته نشد.');
  };
  router.api('POST', '/auth/messaging/status', async (request) => {
    const login = find(await request.json());
    // "expired" is worked out for the answer and not stored in the login; it replaces only
    // "pending", so the other states are reported as they are.
    return jsonAnswer({ state: login.state === 'pending' && bots.isOver(login) ? 'expired' : login.state });
  });
  router.api('POST', '/auth/messaging/exchange', async (request) => {
    const body = await request.json();
    const login = find(body);
    // Time goes before state: an overdue login gets 410 whatever its state, while 409 is left for
    // one that is in time but not approved, or already used.
    if (bots.isOver(login)) throw new BadRequest(410, 'messaging_login_expired', 'مهلت تأیید تمام شده است.');
    if (login.state !== 'approved' || login.accountId === undefined) {
      throw new BadRequest(409, 'messaging_login_conflict', 'این درخواست ورود قبلاً استفاده شده است.');
    }
    // No await lies between the check of the state and this line, so of two exchanges at once the
    // second finds "consumed" and gets 409.
    login.state = 'consumed';
    return jsonAnswer(accounts.signIn(login.accountId, body.device_name));
  });

  // Both federated routes call this before they read the body. A request refused for its header
  // leaves the switches untouched.
  const admit = (request: ShopRequest) => {
    if (request.header('x-zelvora-client') === '') throw new BadRequest(400, 'unknown_client');
    if (switches.take('federation_unavailable')) throw new BadRequest(503, 'federation_unavailable');
    if (switches.take('federation_rate_limit')) throw new BadRequest(429, 'federation_rate_limit');
  };
  router.add('POST', `${federated}/prepare`, async (request) => {
    admit(request);
    const { mode, provider, code_challenge: codeChallenge } = await request.json();
    if (mode !== 'native_messenger' || provider !== bale.name) return refusal(401, 'federation_denied');
    const { id, start } = bots.expectQuestion(bale, String(codeChallenge));
    // The login's id goes out as the nonce, and complete looks the login up by it.
    return jsonAnswer({ nonce: id, expires_in: 300, bot_url: bale.botLink(start) }, 200, confidential);
  });
  router.add('POST', `${federated}/complete`, async (request) => {
    admit(request);
    const body = await request.json();
    const login = bots.find(body.nonce, body.code_verifier);
    const isPending = login?.state === 'pending' && !bots.isOver(login);
    // An unknown, overdue or used login gets the same answer as a wrong code below, so the client
    // cannot tell them apart.
    if (!isPending || login.accountId === undefined) return refusal(401, 'federation_denied');
    login.state = 'consumed'; // right or wrong, there is one try
    if (login.code !== body.credential) return refusal(401, 'federation_denied');
    return jsonAnswer(accounts.signIn(login.accountId, body.device_name), 200, confidential);
  });
}
