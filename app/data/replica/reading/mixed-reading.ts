import type { JsonObject } from '../../../base/json.ts';
import { encodeUtf8 } from '../../../base/utf8.ts';
import { productsPerPage } from '../../../domain/catalog-query.ts';
import type { Product } from '../../../domain/product.ts';
import { publicCatalogProduct } from '../../../domain/public-catalog-product.ts';
import { RunEnd } from '../run-end.ts';
import { type ReplicaPage, SnapshotBuilder } from '../snapshot/snapshot-builder.ts';
import type { CatalogReading } from './catalog-reading.ts';
import type { KeptPages, MixedBeginning } from './kept-pages.ts';
import type { Chapter, PageSource } from './page-source.ts';

/** A product that comes to the front while the pages behind are read is missed. More than one in so many is a hole. */
const mostMissed = 100;

/**
 * Reads the rest of a catalog that has changed since the beginning, and may go on changing. Whether its pages fit together
 * is seen at the end.
 */
export class MixedReading implements CatalogReading {
  private readonly _source: PageSource;
  private readonly _first: ReplicaPage;
  private readonly _phone: KeptPages;
  private readonly _beginning: MixedBeginning;
  /** Those of this reading, as they are stored. */
  private readonly _pages: Uint8Array[] = [];
  private _kept = 0;

  constructor(source: PageSource, first: ReplicaPage, phone: KeptPages, beginning: MixedBeginning) {
    this._source = source;
    this._first = first;
    this._phone = phone;
    this._beginning = beginning;
  }

  async read(): Promise<SnapshotBuilder> {
    const { from } = this._beginning;
    const { total } = this._first;
    const revisions: string[] = [];
    const last = Math.max(1, Math.ceil(total / productsPerPage));
    const queue = this._source.queue(last, (number) => this._source.readChapter(number));
    for await (const chapter of queue.from(from)) {
      revisions.push(chapter.page.revision);
      this._add(chapter);
    }
    await this.keep();
    const { ids: found } = await this._findProducts();
    // What has moved up from one state to the next stands at the end of the last page of the former one.
    for (const [place, revision] of revisions.slice(0, -1).entries()) {
      if (found.size >= total) break;
      if (revision === revisions[place + 1]) continue;
      const chapter = await this._source.readChapter(from + place);
      for (const { id } of chapter.page.products) found.add(id);
      this._add(chapter);
    }
    await this.keep();
    try {
      return await this._putTogether();
    } catch (error) {
      if (!(error instanceof RunEnd)) throw error;
      await this._phone.forget(); // what does not fit together, or not on the phone, never will
      throw error.outcome === 'capacityExceeded' ? error : new RunEnd('transientFailure');
    }
  }

  async keep(): Promise<void> {
    const news = this._pages.slice(this._kept);
    // The first is a page that was read once more: it is worth nothing by itself.
    if (news.length === 0 || this._pages.length < 2) return;
    this._kept = this._pages.length;
    const { from, since } = this._beginning;
    const last = from + this._kept - 1;
    await this._phone.add(news, { pages: this._keptInAll, last, since, overtaken: true, mixed: true });
  }

  hasComeFurther(): boolean {
    return this._pages.length > 1;
  }

  private get _keptInAll(): number {
    return this._beginning.older + this._kept;
  }

  private _add({ page, models }: Chapter): void {
    const items = page.products.map(({ json }) => publicCatalogProduct(json));
    this._pages.push(encodeUtf8(JSON.stringify({ items, models: Object.fromEntries(models) })));
  }

  /**
   * Makes one snapshot of everything that is kept of several states, so that a shop that always changes is there without a
   * network, too. Fails when too much is missing.
   */
  private async _putTogether(): Promise<SnapshotBuilder> {
    const first = this._first;
    const { ids: missing, newest } = await this._findProducts();
    const total = missing.size;
    if (total < first.total - first.total / mostMissed) throw new RunEnd('transientFailure');

    // No state of the shop's catalog has this name: whoever compares them finds that there is news.
    const revision = `mixed:${this._beginning.since}`;
    const taxonomySnapshot = first.taxonomySnapshot && { ...first.taxonomySnapshot, revision };
    const snapshot = new SnapshotBuilder({ ...first, total, revision, taxonomySnapshot });
    let products: Product[] = [];
    const models = new Map<number, JsonObject>();
    for await (const chapter of this._phone.chapters(this._keptInAll)) {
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
  private async _findProducts() {
    const ids = new Set<number>();
    const newest = new Map<number, { readonly product: Product; readonly models: JsonObject | undefined }>();
    for await (const { page, models } of this._phone.chapters(this._keptInAll)) {
      for (const product of page.products) {
        const { id } = product;
        if (ids.has(id)) newest.set(id, { product, models: models.get(id) });
        ids.add(id);
      }
    }
    return { ids, newest };
  }
}
