import type { StoreRepository } from '../data/store-repository.ts';
import { AppState } from './app-state.ts';
import { HubDuties, type HubOptions } from './hub-duties.ts';

/** For tests: the application's hub, whole from its beginning, with a repository of the test's own. */
export class WholeAppState extends AppState {
  constructor(repository: StoreRepository, options: HubOptions) {
    super(options);
    this.complete((stored, notify) => new HubDuties(repository, options, stored, notify));
  }
}
