import { createContext, use } from 'react';
import { IconButton } from '../toolkit/controls/icon-button.tsx';

/** Opens the drawer of the store that the view belongs to. */
export const DrawerContext = createContext<(() => void) | undefined>(undefined);

/** Opens the store's drawer; a page without one around it has nothing to open. */
export function DrawerButton() {
  const open = use(DrawerContext);
  return <IconButton icon="menu" label="منوی فروشگاه" disabled={!open} onClick={() => open?.()} />;
}
