import { shopAddress } from '../../data/shop-address.ts';

const shopPage = shopAddress('/shop/');

/**
 * Visitors of the shop's website who are handed over to the application. Their links open the product list;
 * that the application has opened is not confirmed to the website: @notAvailable
 */
export class LandingShopPresence {
  /** A hand-over waits to be confirmed. */
  readonly pending = false;

  /** The link to open in place of one that the phone has brought; nothing for a damaged hand-over. */
  captureAndroidView(link: string): string | undefined {
    if (!link.includes('zv-open=')) return link;
    const id = link.startsWith(`${shopPage}#zv-open=`) ? link.slice(`${shopPage}#zv-open=`.length) : '';
    return /^[0-9a-f]{32}$/.test(id) ? shopPage : undefined;
  }

  discard(): void {}
}
