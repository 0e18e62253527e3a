import type { JsonValue } from '../../base/json.ts';
import type { Product } from '../../domain/product.ts';
import type { StoreLink } from '../../domain/store-link.ts';

/** Draws the pages that the root screen opens. What they give goes to the page stack as it is. */
export interface RootViews {
  home(): unknown;
  storeLink(link: StoreLink): unknown;
  rates(): unknown;
  product(product: Product): unknown;
  /** The account's notifications, one of them marked. */
  notifications(eventId: string | undefined): unknown;
  /** The page of the application's own updates; with a digest, its download begins. */
  update(requestDownloadSha: string | undefined): unknown;
  /** Shows a story over everything; false when it is not among those. `openProduct` gives the way to a product. */
  story(
    stories: readonly JsonValue[],
    storyId: string,
    openProduct: (productId: number) => Promise<() => void>,
  ): boolean;
}
