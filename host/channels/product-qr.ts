import type { HostValue } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';

/** A scanner without a camera: it sees the codes that the developer's commands hold before it. */
export function productQr({ channels, phone }: Host): void {
  const scan = (name: 'url' | 'payload') => (): HostValue => {
    const code = phone.codesInSight.shift();
    return code === undefined ? { state: 'unavailable' } : { state: 'found', [name]: code };
  };
  channels.answer('zelvora/product-qr', {
    scan: scan('url'),
    pair: scan('payload'),
    envelope: scan('payload'),
    preparePeer: () => ({ state: 'ready' }),
  });
}
