/*
 * Fills the shared list with orders: one method fetches a single page through the auth controller
 * and turns its entries into Order objects, another joins enough pages to cover what is already
 * shown. The session identity is noted at construction, and joining goes on only while the
 * controller still reports the same one and allows private data.
 */
import { objectMap } from '../../../base/json.ts';
import { errorMessage } from '../../../data/error-message.ts';
import { listedObjects } from '../../../data/listed-objects.ts';
import { type ListedPage, ShopList } from '../../../data/shop-list.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { Order } from '../order.ts';

/** Paginated list of orders, bound to the session that opened the page. */
export class OrdersState extends ShopList<Order> {
  /** Whose list this is. */
  readonly listSession: string | undefined;
  private readonly _auth: AuthController;

  constructor(auth: AuthController) {
    super();
    this._auth = auth;
    this.listSession = auth.sessionIdentity;
  }

  get orders(): readonly Order[] {
    return this.items;
  }

  protected get isWanted(): boolean {
    return this._auth.privateContextAllowed && this._auth.sessionIdentity === this.listSession;
  }

  /** Orders change where they stand, old ones too: as many are read anew as are shown. */
  protected override async ask(): Promise<ListedPage<Order>> {
    // Counted before the first await. While loading it is zero, so one page is enough. With 45
    // orders shown and pages of 20, the loop goes from 20 to 40 to 60 and stops.
    const shown = this.loading ? 0 : this.orders.length;
    let page = await super.ask();
    while (page.next !== undefined && page.items.length < shown && this.isWanted) {
      const later = await this.readPage(page.next);
      if (later.items.length === 0) break; // some shops promise more without end
      // A single cached or cut-off page marks the whole joined result.
      page = {
        items: [...page.items, ...later.items],
        next: later.next,
        cached: page.cached || later.cached,
        isCutOff: page.isCutOff || later.isCutOff,
      };
    }
    return page;
  }

  /**
   * Only a has_more of exactly true leads to page + 1; anything else ends the list.
   */
  protected async readPage(page = 1): Promise<ListedPage<Order>> {
    const { items, pagination, cached, passing } = await this._auth.orders(page);
    return {
      items: listedObjects(items).map((order) => new Order(order)),
      next: objectMap(pagination).has_more === true ? page + 1 : undefined,
      cached: cached === true,
      isCutOff: passing === true,
    };
  }

  protected keyOf({ id }: Order): string {
    return id;
  }

  protected explain(error: unknown): string {
    return errorMessage(error, 'دریافت سفارش‌ها انجام نشد.');
  }
}
