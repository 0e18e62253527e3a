import { isDigest } from '../../base/digest.ts';
import { isInteger, type JsonObject } from '../../base/json.ts';
import type { Product } from '../../domain/product.ts';
import { adminFailure } from './admin-failure.ts';

/** The product or model whose photos are administered. */
export class PhotoOwner {
  readonly productId: number;
  /** The product that a model belongs to, else 0. */
  readonly parentId: number;
  /** The item code. */
  readonly productCode: string;

  private constructor(productId: number, parentId: number, productCode: string) {
    this.productId = productId;
    this.parentId = parentId;
    this.productCode = productCode;
  }

  /** Nothing for a product whose photos can't be administered. */
  static from(product: Product): PhotoOwner | undefined {
    const { id, parentId: parent } = product;
    const valid =
      id > 0 &&
      id < 10_000_000_000 &&
      /^(?:[0-9]{3}){1,4}$/.test(product.sku) &&
      parent >= 0 &&
      parent !== id &&
      (product.type === 'variation') === parent >= 1;
    return valid ? new PhotoOwner(id, parent, product.sku) : undefined;
  }

  /** By these the shop and the application make sure that they speak of the same product. */
  get fields() {
    return {
      product_code: this.productCode,
      woocommerce_id: this.productId,
      type: this.parentId === 0 ? 'product' : 'product_variation',
      parent_id: this.parentId,
    };
  }

  get path(): string {
    return `/admin/products/${this.productId}/photos`;
  }

  /** Names the owner among others. */
  get key(): string {
    return JSON.stringify([this.productId, this.productCode, this.parentId]);
  }

  /** Fails when an answer of the shop is about another product, or says nothing about its own state. */
  check(answer: JsonObject): void {
    const { woocommerce_id: id, parent_id: parent, revision, can_edit: editable } = answer;
    const valid =
      isInteger(id) &&
      isInteger(parent) &&
      Object.entries(this.fields).every(([name, value]) => answer[name] === value) &&
      typeof revision === 'string' &&
      isDigest(revision) &&
      typeof editable === 'boolean';
    if (!valid) throw adminFailure(502);
  }
}
