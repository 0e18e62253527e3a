/*
 * Keeps one yes-or-no choice for each account in the shop's settings and lets the signed-in
 * shopper read and change it. Every record carries a random draft_id that works as a version: a
 * client reads it, sends it back with a change, and receives a new one.
 */
import { randomBytes } from 'node:crypto';
import { isJsonObject, type JsonObject } from '../../app/base/json.ts';
import { jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/** Whether a shopper hears in the messenger how an order goes on. */
export function orderNoticeRoutes(shop: Shop): void {
  const { accounts, router, settings } = shop;
  const keyOf = (account: number) => `order-notices.${account}`;
  const write = (account: number, enabled: boolean): JsonObject => {
    const record = { enabled, draft_id: randomBytes(36).toString('base64url') };
    settings.set(keyOf(account), record);
    return record;
  };
  // A missing or malformed record is stored as "off" at once. If the default were only put into
  // the answer, its draft_id would be lost and the next PUT could not match it.
  const read = (account: number): JsonObject => {
    const record = settings.get(keyOf(account));
    return isJsonObject(record) ? record : write(account, false);
  };
  const answer = (record: JsonObject) =>
    jsonAnswer({
      ...record,
      disclosure: 'با هر تغییر وضعیت سفارش، شمارهٔ سفارش و وضعیت تازه در گفت‌وگوی بله برایتان فرستاده می‌شود.',
    });

  router.api('GET', '/account/order-notifications', (request) =>
    answer(read(accounts.require(request).accountId)),
  );

  router.api('PUT', '/account/order-notifications', async (request) => {
    const { accountId } = accounts.require(request);
    const { enabled, draft_id: draft } = await request.json();
    if (typeof enabled !== 'boolean') throw new BadRequest(400, 'invalid_choice');
    // Another device has changed it since.
    if (draft !== read(accountId).draft_id) throw new BadRequest(409, 'preference_changed');
    // Writing the same choice again still makes a new draft_id, so of two clients holding one
    // draft only the first succeeds.
    return answer(write(accountId, enabled));
  });
}
