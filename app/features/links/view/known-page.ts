import type { AppState } from '../../../app-state/app-state.ts';
import type { Page } from '../../../app-state/page.ts';
import type { Product } from '../../../domain/product.ts';
import { StoreLink } from '../../../domain/store-link.ts';
import { checkOffer, ownPage } from './own-page.ts';

/**
 * The page that a link shows, where this phone can tell without asking the shop or the shopper: the page asks for what
 * is new by itself. Nothing where that has to be found out first.
 */
export async function knownPage(hub: AppState, link: StoreLink): Promise<Page | undefined> {
  const { kind } = link;
  switch (kind) {
    case 'productId':
    case 'product': {
      const product = await recallProduct(hub, link);
      return product?.isPublicCatalogItem ? { kind: 'product', products: [product] } : undefined;
    }
    case 'home':
    case 'shop':
    case 'favorites':
    case 'cart':
    case 'account':
    case 'productCode':
    case 'category':
    case 'login':
      return undefined;
  }
  if (!hub.bootstrapKnown) return undefined;
  checkOffer(hub, link);
  if (link.private) {
    await hub.auth.restoreIfNeeded();
    if (!hub.auth.hasAccount) return undefined;
  }
  if (kind !== 'checkout') return ownPage(hub, kind, link);
  await hub.restoreCart();
  return hub.capability('native_checkout') && hub.cartCheckoutReady ? { kind } : undefined;
}

async function recallProduct(hub: AppState, { productId, uri }: StoreLink): Promise<Product | undefined> {
  if (productId !== undefined) return hub.recallProduct(productId);
  const address = uri.toString();
  const known = [...hub.knownProducts.values()].find(({ link }) => StoreLink.samePage(link, address));
  return known && hub.recallProduct(known.id);
}
