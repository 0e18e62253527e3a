/*
 * Answers a signed-in shopper's order queries from one route: a single order when order_id is
 * given, otherwise a page with a has_more flag.
 */
import { jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/** What the signed-in shopper has ordered: page by page, or one by its number. */
export function orderRoutes(shop: Shop): void {
  shop.offer(() => ({ capabilities: { customer_orders: true } }));

  shop.router.api('GET', '/account/orders', (request) => {
    const { accountId } = shop.accounts.require(request);
    const id = request.query.get('order_id');
    // An order that is not found gives an empty list, not an error, and this branch sends no
    // pagination.
    if (id !== null) {
      const order = shop.orders.find(accountId, Number(id));
      return jsonAnswer({ items: order ? [order] : [] });
    }
    // A missing page means 1, while "0", "1.5", "abc" and an empty value are refused.
    const page = Number(request.query.get('page') ?? 1);
    if (!Number.isSafeInteger(page) || page < 1) throw new BadRequest(400, 'invalid_page');
    const { items, hasMore } = shop.orders.page(accountId, page);
    return jsonAnswer({ items, pagination: { has_more: hasMore } });
  });
}
