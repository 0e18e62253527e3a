import type { JsonObject } from '../base/json.ts';
import type { Product } from '../domain/product.ts';

/** The shop sells no more of a thing at once, whatever it has in stock. */
export const mostPieces = 999;

/** One line of the cart as the shopper sees it. */
export class CartLine {
  readonly product: Product;
  /** At least 1. */
  readonly quantity: number;

  constructor(product: Product, quantity: number) {
    this.product = product;
    this.quantity = quantity;
  }

  toJson(): JsonObject {
    return { product: this.product.json, quantity: this.quantity };
  }
}
