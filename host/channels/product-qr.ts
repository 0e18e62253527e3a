import type { Host } from '../host.ts';

/** A scanner without a camera. */
export function productQr({ channels }: Host): void {
  channels.answer('zelvora/product-qr', {
    scan: () => ({ state: 'unavailable' }),
    pair: () => ({ state: 'unavailable' }),
    envelope: () => ({ state: 'unavailable' }),
    preparePeer: () => ({ state: 'unavailable' }),
  });
}
