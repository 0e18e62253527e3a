import type { JsonObject } from '../../base/json.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { productsPerPage } from '../../domain/catalog-query.ts';
import type { Product } from '../../domain/product.ts';
import { publicCatalogProduct } from '../../domain/public-catalog-product.ts';
import { RunEnd } from './run-end.ts';
import { type ReplicaPage, SnapshotBuilder } from './snapshot-builder.ts';
import type { Chapter, UnfinishedSnapshot } from './unfinished-snapshot.ts';

/** A product that comes to the front while the pages behind are read is missed. More than one in so many is a hole. */
const mostMissed = 100;

/** Pages of a catalog that may change while they are read: whether they fit together is seen at the end. */
export class MixedPages {
  readonly pages = new Map<string, Uint8Array>();

  add({ page, models }: Chapter): void {
    const items = page.products.map(({ json }) => publicCatalogProduct(json));
    const text = JSON.stringify({ items, models: Object.fromEntries(models) });
    this.pages.set(String(this.pages.size), encodeUtf8(text));
  }
}

/**
 * Makes one snapshot of everything that is kept of several states, so that a shop that always changes is there without a
 * network, too. Fails when too much is missing.
 */
export async function mixedSnapshot(first: ReplicaPage, part: UnfinishedSnapshot): Promise<SnapshotBuilder> {
  const { ids: missing, newest } = await findProducts(part);
  const total = missing.size;
  if (total < first.total - first.total / mostMissed) throw new RunEnd('transientFailure');

  // No state of the shop's catalog has this name: whoever compares them finds that there is news.
  const revision = `mixed:${part.since}`;
  const taxonomySnapshot = first.taxonomySnapshot && { ...first.taxonomySnapshot, revision };
  const snapshot = new SnapshotBuilder({ ...first, total, revision, taxonomySnapshot });
  let products: Product[] = [];
  const models = new Map<number, JsonObject>();
  for await (const chapter of part.chapters()) {
    for (const product of chapter.page.products) {
      const { id } = product;
      if (!missing.delete(id)) continue; // a page that was read twice, or a product that has moved
      const last = newest.get(id) ?? { product, models: chapter.models.get(id) };
      products.push(last.product);
      models.set(id, { ...last.models, revision });
      const hasMore = missing.size > 0;
      if (products.length < productsPerPage && hasMore) continue;
      const page = { ...first, total, revision, products, hasMore, taxonomySnapshot: undefined };
      await snapshot.add(page, async ({ id }) => models.get(id) ?? {});
      products = [];
      models.clear();
    }
  }
  snapshot.checkWhole();
  return snapshot;
}

/** Which products are kept, and the last word on those of which there is more than one. */
export async function findProducts(part: UnfinishedSnapshot) {
  const ids = new Set<number>();
  const newest = new Map<number, { readonly product: Product; readonly models: JsonObject | undefined }>();
  for await (const { page, models } of part.chapters()) {
    for (const product of page.products) {
      const { id } = product;
      if (ids.has(id)) newest.set(id, { product, models: models.get(id) });
      ids.add(id);
    }
  }
  return { ids, newest };
}
