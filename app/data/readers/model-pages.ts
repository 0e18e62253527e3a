/*
 * Checks the pages of a product's models one after another and gathers them into a single
 * document. The caller asks with `parameters`, hands the answer to `add` and goes on while that
 * returns true; `document` comes last. Revision and counts of the first page bind the later ones.
 * An instance serves one reading: after an error it may hold part of a page, and another attempt
 * needs a new one.
 */
import { intValue, isJsonObject, type JsonObject, type JsonValue, objectMap } from '../../base/json.ts';
import { utf8Length } from '../../base/utf8.ts';
import { isCatalogRevision } from '../../domain/catalog-revision.ts';
import { Product } from '../../domain/product.ts';
import { publicCatalogProduct } from '../../domain/public-catalog-product.ts';
import { StoreException } from '../store-exception.ts';

const modelsPerPage = 24;
const mostPages = 2000;
const mostBytes = 1_572_864;

/**
 * Puts the models of one product together from the shop's pages. All pages must belong to one state of the
 * catalog: 409 when it moved on, 502 when the pages do not fit together.
 */
export class ModelPages {
  private readonly _productId: number;
  /**
   * Keyed by model id, which exposes duplicates across pages and keeps the order of arrival.
   */
  private readonly _models = new Map<number, JsonObject>();
  private _revision: string | undefined;
  private _total: number | undefined;
  private _pageCount = 0;
  private _bytes = 0;

  constructor(productId: number, expectedRevision: string | undefined) {
    this._productId = productId;
    this._revision = expectedRevision;
  }

  /** Request parameters of a page. */
  parameters(page: number): Map<string, string> {
    const parameters = new Map([
      ['page', String(page)],
      ['per_page', String(modelsPerPage)],
    ]);
    // Without an expected revision the first request leaves it open, and later ones ask for the
    // revision that the first page brought.
    if (this._revision !== undefined) parameters.set('revision', this._revision);
    return parameters;
  }

  /** Takes the answer for a page, counted from 1; true when another one follows. */
  add(answer: JsonValue, page: number): boolean {
    const { revision, parent_id: parent, pagination, items } = objectMap(answer);
    if (typeof revision !== 'string') throw unfit();
    // Comes before the checks of form, so a catalog that moved on is reported as 409 and not as
    // pages that don't fit.
    if (this._revision !== undefined && revision !== this._revision) throw new StoreException(409);
    if (!isCatalogRevision(revision) || intValue(parent) !== this._productId) throw unfit();
    const total = this._checkCounts(objectMap(pagination), page);
    // With a total of 49, pages 1 and 2 must hold 24 models and page 3 the last one, 49 - 48 = 1.
    // A total of 0 asks for an empty list.
    const expected = Math.min(Math.max(total - modelsPerPage * (page - 1), 0), modelsPerPage);
    if (!Array.isArray(items) || items.length !== expected) throw unfit();
    for (const item of items) this._addModel(item);
    this._revision = revision;
    return page < this._pageCount;
  }

  /** The whole, once the last page is in. */
  document(): JsonObject {
    if (this._revision === undefined || this._total !== this._models.size) throw unfit();
    return {
      parent_id: this._productId,
      revision: this._revision,
      total: this._total,
      items: [...this._models.values()],
      complete: true,
      cached: false,
    };
  }

  /**
   * A missing count becomes -1 and doesn't fit. 49 models need 3 pages; no models may be told as 0
   * pages or 1. Later pages must repeat the counts of the first.
   */
  private _checkCounts(pagination: JsonObject, page: number): number {
    const total = intValue(pagination.total, -1);
    const pageCount = intValue(pagination.total_pages, -1);
    const fits =
      intValue(pagination.page) === page &&
      intValue(pagination.per_page) === modelsPerPage &&
      total >= 0 &&
      pageCount <= mostPages &&
      (total === 0 ? pageCount === 0 || pageCount === 1 : pageCount === Math.ceil(total / modelsPerPage)) &&
      (this._total === undefined || (this._total === total && this._pageCount === pageCount));
    if (!fits) throw unfit();
    this._total = total;
    this._pageCount = pageCount;
    return total;
  }

  private _addModel(item: JsonValue): void {
    if (!isJsonObject(item)) throw unfit();
    const model = new Product(item);
    const belongs =
      model.isPublicCatalogItem &&
      model.parentId === this._productId &&
      model.type === 'variation' &&
      !this._models.has(model.id);
    if (!belongs) throw unfit();
    const kept = publicCatalogProduct(item);
    this._bytes += utf8Length(JSON.stringify(kept));
    // The limit is for all pages together, measured in UTF-8 bytes of the form that is kept;
    // reaching it exactly is still allowed.
    if (this._bytes > mostBytes) throw new StoreException(413);
    this._models.set(model.id, kept);
  }
}

function unfit(): StoreException {
  return new StoreException(502);
}
