import type { Channels } from '../../platform/platform.ts';
import { highestLinkedId } from '../links/page-paths.ts';

/** Tells the phone which public product a page shows; an application that the shopper has chosen hears of it. */
export class PublicProductEvents {
  /** The product of the last notice. */
  productId: number | undefined;
  private readonly _channels: Channels;

  constructor(channels: Channels) {
    this._channels = channels;
  }

  presented(productId: number): void {
    if (productId < 1 || productId > highestLinkedId || productId === this.productId) return;
    this.productId = productId;
    // Nobody waits for the answer, and a phone without such a service has none to give.
    this._channels.invoke('zelvora/platform', 'notifyProductOpened', { productId }).catch(() => undefined);
  }
}
