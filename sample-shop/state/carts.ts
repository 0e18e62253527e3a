import { randomBytes } from 'node:crypto';
import type { JsonObject, JsonValue } from '../../app/base/json.ts';
import type { Catalog } from '../catalog/catalog.ts';
import { listingRow, modelRow } from '../catalog/product-json.ts';
import { isVariable } from '../catalog/shop-product.ts';
import type { AnsweredRequests } from './answered-requests.ts';
import type { Row, ShopDatabase } from './shop-database.ts';
import type { ShopEvents } from './shop-events.ts';

export interface Cart {
  readonly id: number;
  readonly token: string;
  /** Nothing for a guest's cart. */
  readonly account: number | undefined;
}

/** A change of one line, with the quantity that it starts from. */
export interface CartChange {
  readonly id: number;
  readonly quantity: number;
  readonly baseQuantity: number;
}

const mostPieces = 999;
const gone: JsonObject = {
  is_in_stock: false,
  stock_status: 'outofstock',
  stock_quantity: 0,
  is_purchasable: false,
};

/** The carts, one for each account and one for each guest. */
export class Carts {
  private readonly _database: ShopDatabase;
  private readonly _answered: AnsweredRequests;
  private readonly _catalog: Catalog;
  private readonly _events: ShopEvents;

  constructor(database: ShopDatabase, answered: AnsweredRequests, catalog: Catalog, events: ShopEvents) {
    this._database = database;
    this._answered = answered;
    this._catalog = catalog;
    this._events = events;
    database.define(`
      CREATE TABLE IF NOT EXISTS carts (
        id INTEGER PRIMARY KEY, token TEXT NOT NULL UNIQUE, account INTEGER UNIQUE, revision INTEGER NOT NULL);
      CREATE TABLE IF NOT EXISTS cart_lines (
        place INTEGER PRIMARY KEY, cart INTEGER NOT NULL REFERENCES carts (id) ON DELETE CASCADE,
        product INTEGER NOT NULL, quantity INTEGER NOT NULL, UNIQUE (cart, product))`);
  }

  ofAccount(account: number): Cart {
    return (
      readCart(this._database.one('SELECT * FROM carts WHERE account = ?', account)) ?? this._open(account)
    );
  }

  /** The guest's cart, or nothing when the token names none: accounts' carts have no other key than the account. */
  ofGuest(token: string): Cart | undefined {
    return readCart(this._database.one('SELECT * FROM carts WHERE token = ? AND account IS NULL', token));
  }

  openForGuest(): Cart {
    return this._open(undefined);
  }

  quantities(cart: Cart): ReadonlyMap<number, number> {
    const rows = this._database.all(
      'SELECT product, quantity FROM cart_lines WHERE cart = ? ORDER BY place',
      cart.id,
    );
    return new Map(rows.map((row) => [Number(row.product), Number(row.quantity)]));
  }

  /** The cart as clients read it. */
  document(cart: Cart): JsonObject {
    const revision = this._database.one('SELECT revision FROM carts WHERE id = ?', cart.id)?.revision;
    return {
      items: [...this.quantities(cart)].map(([id, quantity]) => ({
        id,
        quantity,
        product: this._product(id),
      })),
      revision: Number(revision),
      cart_token: cart.token,
    };
  }

  /**
   * Changes all lines of a batch or none. A batch that comes again, however late, changes nothing and has the
   * outcome that it had. Gives the lines that stood against it, as conflict rows.
   */
  change(cart: Cart, operationId: string, changes: readonly CartChange[]): JsonObject[] {
    const content = changes.map(({ id, quantity, baseQuantity }) => [id, quantity, baseQuantity]);
    const { answer } = this._answered.once('cart', operationId, content, () => {
      const before = this.quantities(cart);
      const refused = changes.filter((change) => !this._isPossible(change, before.get(change.id) ?? 0));
      if (refused.length === 0) {
        this._write(cart, new Map(changes.map(({ id, quantity }) => [id, quantity])));
      }
      return { refused: refused.map((change) => ({ ...change })) };
    });
    const current = this.quantities(cart);
    const refused = answer.refused as (JsonObject & CartChange)[];
    return refused.map(({ id, quantity, baseQuantity }) => ({
      id,
      requested_quantity: quantity,
      current_quantity: current.get(id) ?? 0,
      base_quantity: baseQuantity,
    }));
  }

  /** Adds a guest's lines to an account. The guest's cart ends with that, so a second claim finds nothing. */
  claim(account: Cart, guest: Cart): void {
    this._database.transaction(() => {
      const own = this.quantities(account);
      const sums = [...this.quantities(guest)].map(([id, quantity]): [number, number] => {
        const before = own.get(id) ?? 0;
        // What has run out stays as one piece, so that the shopper sees it.
        const most = Math.max(1, Math.min(this._stock(id), mostPieces));
        return [id, Math.max(before, Math.min(before + quantity, most))];
      });
      this._write(account, new Map(sums));
      this._database.run('DELETE FROM carts WHERE id = ?', guest.id);
    });
  }

  /** Takes out what has been ordered. What was put in since the order was made stays. */
  take(cart: Cart, ordered: ReadonlyMap<number, number>): void {
    const before = this.quantities(cart);
    const left = [...ordered].map(([id, quantity]): [number, number] => [
      id,
      Math.max(0, (before.get(id) ?? 0) - quantity),
    ]);
    this._write(cart, new Map(left));
  }

  private _open(account: number | undefined): Cart {
    const token = randomBytes(24).toString('base64url');
    const { lastId } = this._database.run(
      'INSERT INTO carts (token, account, revision) VALUES (?, ?, 1)',
      token,
      account ?? null,
    );
    return { id: lastId, token, account };
  }

  /** Whether a line can be changed like this. Taking pieces out is always possible. */
  private _isPossible({ id, quantity, baseQuantity }: CartChange, current: number): boolean {
    if (current === quantity) return true;
    return current === baseQuantity && (quantity < current || quantity <= this._stock(id));
  }

  private _write(cart: Cart, quantities: ReadonlyMap<number, number>): void {
    let changed = 0;
    for (const [product, quantity] of quantities) {
      const { changes } =
        quantity === 0
          ? this._database.run('DELETE FROM cart_lines WHERE cart = ? AND product = ?', cart.id, product)
          : this._database.run(
              `INSERT INTO cart_lines (cart, product, quantity) VALUES (?, ?, ?)
               ON CONFLICT (cart, product) DO UPDATE SET quantity = excluded.quantity
               WHERE quantity <> excluded.quantity`,
              cart.id,
              product,
              quantity,
            );
      changed += changes;
    }
    if (changed === 0) return;
    this._database.run('UPDATE carts SET revision = revision + 1 WHERE id = ?', cart.id);
    if (cart.account !== undefined) this._events.publish('cart.updated', {}, { account: cart.account });
  }

  /** Pieces that can be bought: none of what is not for sale. */
  private _stock(id: number): number {
    const owner = this._catalog.models.get(id);
    const product = this._catalog.product(owner?.family.id ?? id);
    const article = owner?.model ?? product;
    const isForSale = product && article?.price !== undefined && (owner || !isVariable(product));
    return isForSale ? article.stock : 0;
  }

  /** What has left the shop is shown as it was, and can't be had. */
  private _product(id: number): JsonValue {
    const catalog = this._catalog;
    const owner = catalog.models.get(id);
    const product = owner?.family ?? catalog.products.get(id);
    if (!product) return {};
    const row = owner ? modelRow(product, owner.model) : listingRow(catalog, product);
    return catalog.product(product.id) ? row : { ...row, ...gone };
  }
}

function readCart(row: Row | undefined): Cart | undefined {
  return (
    row && {
      id: Number(row.id),
      token: String(row.token),
      account: row.account === null ? undefined : Number(row.account),
    }
  );
}
