import { instantText, parseInstant } from '../../base/instant.ts';
import { intValue, type JsonObject, objectList, objectMap, parseJson, textForm } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';

/** When each product was viewed, in milliseconds since 1970; the newest first. */
export type Views = ReadonlyMap<number, number>;

const mostViews = 30;
const summaryKeys = [
  'id',
  'name',
  'sku',
  'type',
  'permalink',
  'is_in_stock',
  'stock_status',
  'is_purchasable',
];

/** One owner's history of viewed products, with what it takes to show them offline. */
export class ViewHistory {
  /** What the account last confirmed; for a guest the list itself. */
  serverViews: Views = new Map();
  /** What the account has not confirmed. */
  pendingViews: Views = new Map();
  readonly summaries = new Map<number, Product>();

  get visible(): Views {
    return mergeViews(this.serverViews, this.pendingViews);
  }

  /** Lets go of what is no longer in the list. */
  trim(): void {
    this.serverViews = mergeViews(new Map(), this.serverViews);
    this.pendingViews = mergeViews(new Map(), this.pendingViews);
    const { visible } = this;
    for (const id of this.summaries.keys()) if (!visible.has(id)) this.summaries.delete(id);
  }

  /** The account has heard of these views. A product that was viewed again since then still waits. */
  forgetPending(views: Views): void {
    this.pendingViews = new Map([...this.pendingViews].filter(([id, at]) => views.get(id) !== at));
  }

  summarize(product: Product): void {
    this.summaries.set(product.id, summaryOf(product));
  }

  /** Takes in what an earlier run stored; newer views of this one stay. */
  restore(text: string | undefined): void {
    const record = objectMap(parseJson(text ?? ''));
    this.serverViews = mergeViews(readViews(record.items), this.serverViews);
    this.pendingViews = mergeViews(readViews(record.pending), this.pendingViews);
    for (const json of objectList(record.products)) {
      const product = new Product(json);
      if (product.isPublicCatalogItem && !this.summaries.has(product.id))
        this.summaries.set(product.id, product);
    }
    this.trim();
  }

  toText(): string {
    return JSON.stringify({
      items: writeViews(this.serverViews),
      pending: writeViews(this.pendingViews),
      products: [...this.summaries.values()].map(({ json }) => json),
    });
  }
}

/** Last write wins: of two views of one product the later counts, the overlay's when they are equal. */
function mergeViews(base: Views, overlay: Views): Views {
  const merged = new Map(base);
  for (const [id, at] of overlay) if (at >= (merged.get(id) ?? at)) merged.set(id, at);
  return new Map([...merged].sort(([idA, a], [idB, b]) => b - a || idB - idA).slice(0, mostViews));
}

export function readViews(list: unknown): Views {
  const views = new Map<number, number>();
  for (const view of objectList(list).slice(0, mostViews)) {
    const id = intValue(view.product_id);
    const at = parseInstant(textForm(view.viewed_at));
    if (id > 0 && at !== undefined) views.set(id, at);
  }
  return mergeViews(new Map(), views);
}

export function writeViews(views: Views): JsonObject[] {
  return [...views].map(([id, at]) => ({ product_id: id, viewed_at: instantText(at) }));
}

/** As much of a product as a shelf shows. */
function summaryOf(product: Product): Product {
  const { json } = product;
  const summary: JsonObject = {};
  for (const key of summaryKeys) if (json[key] !== undefined) summary[key] = json[key];
  summary.images = objectList(json.images).slice(0, 1);
  if (product.inStock) summary.prices = { ...product.prices };
  return new Product(summary);
}
