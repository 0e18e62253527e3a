import type { StoreRepository } from '../data/store-repository.ts';
import { Hub, type HubOptions } from './hub.ts';
import { StagedAppState } from './staged-app-state.ts';

/** The hub of the application, whole from the beginning. The application itself starts with a `StagedAppState`. */
export class AppState extends StagedAppState {
  constructor(repository: StoreRepository, options: HubOptions) {
    super(options);
    this.complete((stored, notify) => new Hub(repository, options, stored, notify));
  }
}
