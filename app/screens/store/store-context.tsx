/*
 * Hands the store's state down the view tree, and throws at once where a view asks for it outside
 * a provider.
 */
import { createContext, use } from 'react';
import { StateError } from '../../base/errors.ts';
import type { StoreScreenState } from './store-screen-state.ts';

export const StoreContext = createContext<StoreScreenState | undefined>(undefined);

/** The store screen that this view belongs to. */
export function useStore(): StoreScreenState {
  const store = use(StoreContext);
  if (!store) throw new StateError('No store screen around this view');
  return store;
}
