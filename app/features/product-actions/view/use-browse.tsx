import { useAppState } from '../../../app-state/hub-scope.tsx';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';

/** Leads from any page to the shop's products. */
export function useBrowse(): () => void {
  const hub = useAppState();
  const stack = usePageStack();
  return () => {
    hub.selectTab(StoreTab.products);
    stack.popToFirst();
  };
}
