import { buildSettings } from '../../base/build-settings.ts';
import { Uri } from '../../base/uri.ts';
import type { Category } from '../../domain/category.ts';
import type { Product } from '../../domain/product.ts';
import { StoreLink } from '../../domain/store-link.ts';
import { PwaRoute } from './pwa-route.ts';

/** Keeps a browser's address in step with the pages. Only a web host would have one. */
export interface PwaNavigation {
  showTab(
    tab: number,
    place?: { category?: Category; categories?: readonly Category[]; search?: string },
  ): void;
  /** The page on top now stands at another path. */
  replacePage(path: string): void;
}

export const PwaNavigation = {
  /** Nothing: this application runs in no web host, and its pages have no browser address. */
  of(): PwaNavigation | undefined {
    return undefined;
  },

  /** The public address of a product, for sharing. */
  productUrl(product: Product): Uri | undefined {
    const link = product.type === 'variation' ? undefined : StoreLink.parse(product.link);
    if (link?.kind === 'product') return link.uri;
    const path = PwaRoute.productPath(product);
    return path === undefined ? undefined : Uri.https(buildSettings.webAppHost, path);
  },
};
