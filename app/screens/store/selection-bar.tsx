import type { StoreTab } from '../../app-state/store-tabs.ts';
import type { Product } from '../../domain/product.ts';

/** What can be done with the products that the shopper has ticked. */
export function SelectionBar(_: { tab: StoreTab; products: readonly Product[] }) {
  return null;
}
