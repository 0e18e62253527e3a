import type { PageStackController } from '../toolkit/pages/page-stack.ts';
import type { AppState } from './app-state.ts';
import type { StoreTab } from './store-tab.ts';

/** Leads from any page to a tab of the store, and closes the pages that lie over it. */
export function showTab(
  hub: Pick<AppState, 'selectTab'>,
  stack: Pick<PageStackController, 'popToFirst'>,
  tab: StoreTab,
): void {
  stack.popToFirst();
  hub.selectTab(tab);
}
