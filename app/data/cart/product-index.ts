import type { Product } from '../../domain/product.ts';

/** Where the newest copy of every product is kept, as far as the cart has to do with it. */
export interface ProductIndex {
  get(id: number): Product | undefined;
  /** Takes in what the shop has just said. */
  remember(products: Iterable<Product>): void;
  /** Takes in older copies, for products of which nothing newer is known; `renewed` ones are the newest on the phone. */
  recall(products: Iterable<Product>, options?: { readonly renewed?: boolean }): void;
  /** The shop has said nothing of the product in this run. */
  isRecalled(id: number): boolean;
}
