import type { StoreRepository } from '../../data/store-repository.ts';
import type { CatalogSubscription } from './catalog-subscription.ts';

/** Renews the offline catalog when the phone asks for it. The phone gets no answer: @notAvailable */
export class CatalogRefreshWorker {
  /** Nothing where there is no application, only the work itself. */
  readonly subscription: CatalogSubscription | undefined;

  constructor(subscription: CatalogSubscription | undefined, _repository: () => Promise<StoreRepository>) {
    this.subscription = subscription;
  }

  async start(): Promise<void> {}
}
