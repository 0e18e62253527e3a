import type { JsonObject } from '../base/json.ts';
import type { Product } from '../domain/product.ts';

/** The shop sells no more of a thing at once, whatever it has in stock. */
export const mostPieces = 999;

/** How many of a product the shopper wants from now on; 0 takes it out of the cart. */
export interface CartWish {
  readonly product: Product;
  readonly quantity: number;
}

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
