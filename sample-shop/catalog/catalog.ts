import { createHash } from 'node:crypto';
import type { JsonObject } from '../../app/base/json.ts';
import type { ShopDatabase } from '../state/shop-database.ts';
import type { ShopEvents } from '../state/shop-events.ts';
import { categories, type ShopCategory } from './category-tree.ts';
import { makeProducts } from './make-products.ts';
import type { Offer, ShopModel, ShopProduct } from './shop-product.ts';
import { type SpecialCaseName, specialCases } from './special-cases.ts';

/** Which of the catalog events tells of a change. */
const eventOf: Readonly<Record<keyof Offer, string>> = {
  name: 'product.updated',
  price: 'product.updated',
  regularPrice: 'product.updated',
  stock: 'product.stock.changed',
  photoRevision: 'product.media.updated',
  photoRoles: 'product.media.updated',
};

/** The catalog. Each change gives it a new revision, and outlives a restart when the shop's state does. */
export class Catalog {
  readonly products: ReadonlyMap<number, ShopProduct>;
  /** Every model with the product that it belongs to. */
  readonly models: ReadonlyMap<number, { readonly model: ShopModel; readonly family: ShopProduct }>;
  /** The products that show the rare states, by name. */
  readonly examples: Readonly<Record<SpecialCaseName, number>>;
  private readonly _database: ShopDatabase;
  private readonly _events: ShopEvents;
  private readonly _content: string;
  private readonly _removed = new Set<number>();
  private _changes = 0;
  private _list: readonly ShopProduct[] | undefined;

  constructor(seed: string, count: number, database: ShopDatabase, events: ShopEvents) {
    this._database = database;
    this._events = events;
    const products = makeProducts(seed, count);
    this.products = new Map(products.map((product) => [product.id, product]));
    this.models = new Map(
      products.flatMap((family) => family.models.map((model) => [model.id, { model, family }] as const)),
    );
    const ids = new Map(products.map((product) => [product.article.part, product.id]));
    this.examples = Object.fromEntries(
      Object.entries(specialCases).map(([name, special]) => [name, ids.get(special.part) ?? 0]),
    ) as Record<SpecialCaseName, number>;
    const content = createHash('sha256');
    for (const { id, name, price, stock } of products) content.update(`${id}|${name}|${price}|${stock}\n`);
    this._content = content.digest('hex').slice(0, 16);
    // Changes belong to the very products that they were made to: other ones may have taken their ids.
    database.define(`CREATE TABLE IF NOT EXISTS catalog_changes (
      number INTEGER PRIMARY KEY, content TEXT NOT NULL, id INTEGER NOT NULL, change TEXT NOT NULL)`);
    const rows = database.all(
      'SELECT id, change FROM catalog_changes WHERE content = ? ORDER BY number',
      this._content,
    );
    for (const row of rows) {
      this._apply(Number(row.id), JSON.parse(String(row.change)) as Partial<Offer> & { removed?: boolean });
    }
  }

  /** Names the state of the whole catalog: another price, stock, text or photo gives another one. */
  get revision(): string {
    return `${this._content}.${this._changes}`;
  }

  /** Every public product, in the order of arrival. */
  get list(): readonly ShopProduct[] {
    this._list ??= [...this.products.values()].filter((product) => !this._removed.has(product.id));
    return this._list;
  }

  product(id: number): ShopProduct | undefined {
    return this._removed.has(id) ? undefined : this.products.get(id);
  }

  category(id: number): ShopCategory | undefined {
    return categories.find((category) => category.id === id);
  }

  /** Names the state of a title: whoever writes it anew gives it another one. */
  titleRevision(id: number): string {
    const row = this._database.one(
      "SELECT max(number) AS last FROM catalog_changes WHERE content = ? AND id = ? AND json_extract(change, '$.name') IS NOT NULL",
      this._content,
      id,
    );
    return `${this._content}.${row?.last ?? 0}`;
  }

  /** Changes a product or a model and tells everybody who listens. */
  change(id: number, change: Partial<Offer>): void {
    const family = this.models.get(id)?.family;
    if (!family && !this.product(id)) throw new Error(`No product ${id}`);
    this._store(id, change);
    const data: JsonObject = family ? { product_id: family.id, variation_id: id } : { product_id: id };
    const kinds = new Set(Object.keys(change).map((key) => eventOf[key as keyof Offer]));
    for (const kind of kinds) this._events.publish(kind, data);
  }

  remove(id: number): void {
    if (!this.product(id)) throw new Error(`No product ${id}`);
    this._store(id, { removed: true });
    this._events.publish('product.deleted', { product_id: id, object_id: id });
  }

  /** A new revision with nothing changed, as after a rebuilt index. */
  touch(): void {
    this._store(0, {});
    this._events.publish('search.invalidated');
  }

  private _store(id: number, change: Partial<Offer> & { removed?: boolean }): void {
    // JSON has no "undefined": a price taken away is written as null.
    const text = JSON.stringify(change, (_, value: unknown) => (value === undefined ? null : value));
    this._database.run(
      'INSERT INTO catalog_changes (content, id, change) VALUES (?, ?, ?)',
      this._content,
      id,
      text,
    );
    this._apply(id, change);
  }

  private _apply(id: number, change: Partial<Offer> & { removed?: boolean }): void {
    this._changes++;
    const { removed, ...offer } = change;
    if (removed) this._removed.add(id);
    const target = this.products.get(id) ?? this.models.get(id)?.model;
    if (target)
      for (const [key, value] of Object.entries(offer)) Object.assign(target, { [key]: value ?? undefined });
    this._list = undefined;
  }
}
