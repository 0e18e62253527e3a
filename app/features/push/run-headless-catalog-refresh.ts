import '../../base/html-text.ts';
import { StoreRepository } from '../../data/store-repository.ts';
import type { Platform } from '../../platform/platform.ts';
import { CatalogRefreshWorker } from './catalog-refresh-worker.ts';

/** Waits for the phone's orders to renew the offline catalog, in a page that nobody sees. */
export async function runHeadlessCatalogRefresh(platform: Platform): Promise<void> {
  const worker = new CatalogRefreshWorker({
    channels: platform.channels,
    subscription: undefined,
    repositoryFactory: async () => new StoreRepository(platform),
    ownsRepository: true,
  });
  await worker.start();
}
