import type { Product } from '../../domain/product.ts';

/** Where the newest copy of every product is kept, as far as the cart has to do with it. */
export interface ProductIndex {
  get(id: number): Product | undefined;
  /** Takes in what the shop has just said. */
  remember(products: Iterable<Product>): void;
  /** Takes in older copies, for products of which nothing newer is known. */
  recall(products: Iterable<Product>): void;
}
