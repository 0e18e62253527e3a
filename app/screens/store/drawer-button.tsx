/*
 * Draws the menu button and opens the store's drawer as a sheet at the start edge. The drawer
 * closes its route with the chosen action as the result.
 */
import { use } from 'react';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import { usePageStack } from '../../toolkit/page-stack-view.tsx';
import { showSheet } from '../../toolkit/sheet.tsx';
import { StoreContext } from './store-context.tsx';
import { StoreDrawer } from './store-drawer.tsx';

/** Opens the store's drawer; a page without one around it has nothing to open. */
export function DrawerButton() {
  const store = use(StoreContext);
  const stack = usePageStack();
  const open = async () => {
    if (!store) return;
    const act = await showSheet<() => void>(stack, {
      edge: 'start',
      label: 'منوی فروشگاه',
      view: (route) => <StoreDrawer store={store} onChoose={(action) => route.close(action)} />,
    });
    // The action runs only after the sheet has given its result; without one, nothing happens.
    act?.();
  };
  return <IconButton icon="menu" label="منوی فروشگاه" disabled={!store} onClick={() => void open()} />;
}
