import { HubDuties } from '../../app-state/hub-duties.ts';
import { StoreRepository } from '../../data/store-repository.ts';
import { judgeTaps } from '../../toolkit/taps/judge-taps.ts';
import { learnPages } from '../late-pages.ts';
import { routeOfPage } from '../pages.tsx';
import { RootServices } from './root-services.ts';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/**
 * Brings the whole hub and what works behind the pages. All that this file imports is loaded behind the first
 * screen: whatever a feature needs for as long as the application runs belongs here, and not before.
 */
export function completeApplication(root: ZelvoraAppState): void {
  const { hub, platform } = root;
  platform.settle?.();
  learnPages(routeOfPage);
  const repository = new StoreRepository(platform);
  hub.complete((stored, notify) => new HubDuties(repository, { platform }, stored, notify));
  void hub.initialize();
  root.serve(new RootServices(root));
  judgeTaps();
}
