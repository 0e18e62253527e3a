/*
 * Remembers when an account last viewed each product, merging what its devices report. Both routes
 * answer with the newest thirty, and an event goes out only when a report changed something.
 */
import { instantText, parseInstant } from '../../app/base/instant.ts';
import { intValue, objectList } from '../../app/base/json.ts';
import { type Answer, jsonAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';

const kept = 30;

/** What an account has looked at, on all of its devices together. */
export function recentlyViewedRoutes(shop: Shop): void {
  const { accounts, database, events, router } = shop;
  shop.offer(() => ({ capabilities: { recently_viewed: true } }));
  database.define(`CREATE TABLE IF NOT EXISTS viewed_products (
    account INTEGER NOT NULL, product INTEGER NOT NULL, viewed_at INTEGER NOT NULL,
    PRIMARY KEY (account, product)) WITHOUT ROWID`);

  // The product id settles equal times, so the order stays stable. Older rows are not deleted,
  // only left out.
  const newest =
    'SELECT product, viewed_at FROM viewed_products WHERE account = ? ORDER BY viewed_at DESC, product DESC LIMIT ?';
  const list = (account: number): Answer =>
    jsonAnswer({
      items: database.all(newest, account, kept).map((row) => ({
        product_id: Number(row.product),
        viewed_at: instantText(Number(row.viewed_at)),
      })),
    });

  router.api('GET', '/account/recently-viewed', (request) => list(accounts.require(request).accountId));

  router.api('POST', '/account/recently-viewed', async (request) => {
    const { accountId: account } = accounts.require(request);
    const views = objectList((await request.json()).views).map((view) => ({
      id: intValue(view.product_id),
      at: parseInstant(view.viewed_at),
    }));
    // One bad entry refuses the whole batch before anything is written, while an empty batch just
    // returns the list.
    if (views.length > kept || views.some(({ id, at }) => id < 1 || at === undefined)) {
      return refusal(400, 'invalid_views');
    }
    // The later time wins: with 1000 stored, 900 changes nothing and 1100 replaces it. A product
    // repeated within a batch therefore ends with its latest time, in whatever order the entries
    // come.
    const changes = database.transaction(() =>
      views.map(
        ({ id, at = 0 }) =>
          database.run(
            `INSERT INTO viewed_products (account, product, viewed_at) VALUES (?, ?, ?)
            ON CONFLICT DO UPDATE SET viewed_at = excluded.viewed_at WHERE excluded.viewed_at > viewed_at`,
            account,
            id,
            at,
          ).changes,
      ),
    );
    // Sending the same views again changes no row, so it causes no event.
    if (changes.some((changed) => changed > 0)) events.publish('history.updated', {}, { account });
    return list(account);
  });
}
