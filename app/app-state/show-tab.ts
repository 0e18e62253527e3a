import type { PageStackController } from '../toolkit/pages/page-stack.ts';
import type { AppState } from './app-state.ts';
import type { StoreTab } from './store-tab.ts';

/** Leads from any page to a tab: whatever lies above it is left. */
export function showTab(
  hub: Pick<AppState, 'selectTab'>,
  stack: Pick<PageStackController, 'popToFirst'>,
  tab: StoreTab,
): void {
  stack.popToFirst();
  hub.selectTab(tab);
}
