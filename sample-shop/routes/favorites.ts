/*
 * Keeps one row per account with its favourite product ids and a revision number. A client reads
 * the list, changes it and sends it back whole with the revision it had read. If that is no longer
 * the current one, the write is refused and the client must read again.
 */
import { isInteger, type JsonObject } from '../../app/base/json.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';

const most = 1000;

/** The favourites of an account, with optimistic locking: a write names the revision of the list that it replaces. */
export function favoriteRoutes(shop: Shop): void {
  const { accounts, database, events, router } = shop;
  shop.offer(() => ({ capabilities: { cloud_favorites: true } }));
  database.define(`CREATE TABLE IF NOT EXISTS favorites (
    account INTEGER PRIMARY KEY, items TEXT NOT NULL, revision INTEGER NOT NULL)`);

  // An account without a row has an empty list at revision 0, so its first write must name 0.
  const read = (account: number): JsonObject => {
    const row = database.one('SELECT items, revision FROM favorites WHERE account = ?', account);
    return { items: JSON.parse(String(row?.items ?? '[]')), revision: Number(row?.revision ?? 0) };
  };

  router.api('GET', '/account/favorites', (request) => jsonAnswer(read(accounts.require(request).accountId)));

  router.api('PUT', '/account/favorites', async (request) => {
    const { accountId: account } = accounts.require(request);
    const { items, base_revision: base } = await request.json();
    if (!Array.isArray(items) || !items.every((id) => isInteger(id) && id > 0)) {
      return refusal(400, 'invalid_favorites');
    }
    if (items.length > most) {
      return refusal(400, 'too_many_favorites', 'بیش از ۱٬۰۰۰ کالا در علاقه‌ها جا نمی‌شود.');
    }
    const { revision } = read(account);
    // Two devices both know revision 4: the first write makes it 5, the second still names 4 and
    // gets 409. Nothing is awaited between this check and the write, so no other request of this
    // process can come in between.
    if (base !== revision) return refusal(409, 'favorites_changed');
    // Duplicates are dropped here, after the limit was applied to the list as it was sent.
    database.run(
      'INSERT OR REPLACE INTO favorites (account, items, revision) VALUES (?, ?, ?)',
      account,
      JSON.stringify([...new Set(items)]),
      Number(revision) + 1,
    );
    events.publish('favorites.updated', {}, { account });
    return jsonAnswer(read(account));
  });
}
