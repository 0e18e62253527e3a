/*
 * Returns a callback that switches to the products tab through showTab, using the hub and the page
 * stack around the calling view.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { showTab } from '../../../app-state/show-tab.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';

/** Leads from any page to the shop's products. */
export function useBrowse(): () => void {
  const hub = useAppState();
  const stack = usePageStack();
  return () => showTab(hub, stack, StoreTab.products);
}
