import type { Product } from '../../domain/product.ts';

/** What the shop will never take into the account's cart or favourites. It has been taken back on this phone. */
export interface RefusedWish {
  readonly wish: 'cart' | 'favorite' | 'no favorite';
  readonly product: Product | undefined;
  /** In the shop's own words; empty when it gives none. */
  readonly reason: string;
}
