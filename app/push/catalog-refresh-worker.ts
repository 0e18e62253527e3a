import type { StoreRepository } from '../data/store-repository.ts';
import type { CatalogSubscription } from './catalog-subscription.ts';

/** Renews the offline catalog when the phone asks for it. Not available in this version: the phone gets no answer. */
export class CatalogRefreshWorker {
  constructor(_subscription: CatalogSubscription | undefined, _repository: () => Promise<StoreRepository>) {}

  async start(): Promise<void> {}
}
