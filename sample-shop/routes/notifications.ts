/*
 * Serves an account's inbox and registers its phones for push messages. The inbox is read in pages
 * with a cursor, and marking an entry as read also publishes an event for the account. An
 * installation goes by the request id that the client chose, and the same id later names it for
 * removal.
 */
import { parseInteger, textForm } from '../../app/base/json.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/**
 * The upper bound for limit: 50 is accepted, 51 is refused as an invalid page.
 */
const mostItems = 50;

/** What the shop tells shoppers of their orders: the inbox, and the phones that hear of it by push. */
export function notificationRoutes(shop: Shop): void {
  const { accounts, events, inbox, pushInstallations, router } = shop;
  shop.offer(() => ({
    capabilities: {
      account_notifications: true,
      push_notifications: true,
      story_notifications: true,
      catalog_refresh_push: true,
    },
  }));

  router.api('GET', '/account/notifications', (request) => {
    const { accountId } = accounts.require(request);
    const limit = parseInteger(request.query.get('limit') ?? '30');
    const before = request.query.get('before');
    // One to 17 digits without a leading zero, so that BigInt below gets a positive number of
    // bounded size and cannot throw on other text.
    const isReadable = before === null || /^[1-9][0-9]{0,16}$/.test(before);
    if (limit === undefined || limit < 1 || limit > mostItems || !isReadable)
      throw new BadRequest(400, 'invalid_page');
    return jsonAnswer(inbox.page(accountId, limit, before === null ? undefined : BigInt(before)));
  });

  router.api('POST', '/account/notifications', async (request) => {
    const { accountId } = accounts.require(request);
    const eventId = textForm((await request.json()).event_id);
    if (!inbox.markRead(accountId, eventId)) return refusal(404, 'notification_not_found');
    // Published only after markRead has succeeded; an unknown entry ends in the 404 above and no
    // event goes out.
    events.publish('notification.read', {}, { account: accountId });
    return jsonAnswer({});
  });

  router.api('POST', '/push/installations', async (request) => {
    const owner = accounts.require(request);
    const { request_id: id, provider, target_kind: kind, target, platform } = await request.json();
    // The typeof checks come before the patterns because test() would turn other values into text.
    // They also let the compiler treat id and target as strings in register().
    const isReadable =
      typeof id === 'string' &&
      /^[0-9a-f-]{36}$/.test(id) &&
      typeof target === 'string' &&
      /^[A-Za-z0-9_-]{16,128}$/.test(target) &&
      provider === 'fcm' &&
      kind === 'fid' &&
      platform === 'android';
    if (!isReadable) throw new BadRequest(400, 'invalid_installation');
    const binding = pushInstallations.register(id, owner, target);
    if (binding === undefined) return refusal(409, 'request_id_reused');
    return jsonAnswer({ registration_id: id, status: 'active', binding_id: binding });
  });

  router.api('DELETE', '/push/installations/:id', (request) => {
    const { sessionId } = accounts.require(request);
    // Revoking gets the session, not the account, whereas register() was given the whole owner.
    const isEnded = pushInstallations.revoke(request.params.id ?? '', sessionId);
    return isEnded ? jsonAnswer({}) : refusal(404, 'installation_not_found');
  });
}
