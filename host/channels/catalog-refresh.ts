import type { Host } from '../host.ts';

/** There is no daily refresh in the background here. */
export function catalogRefresh({ channels }: Host): void {
  channels.answer('zelvora/catalog_refresh', {
    ready: () => null,
    status: () => ({ topic: 'zelvora_catalog_refresh', available: false, requested: false, retiring: false }),
  });
}
