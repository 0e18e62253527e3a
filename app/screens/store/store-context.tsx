import { createContext, use, useRef } from 'react';
import type { AppState } from '../../app-state/app-state.ts';
import { StateError } from '../../base/errors.ts';
import { PlaceContext, usePlace } from '../../toolkit/pages/place.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { StoreScreenState } from './store-screen-state.ts';

export const StoreContext = createContext<StoreScreenState | undefined>(undefined);

/** The store screen that this view belongs to. */
export function useStore(): StoreScreenState {
  const store = use(StoreContext);
  if (!store) throw new StateError('No store screen around this view');
  return store;
}

/**
 * What the hub tells this view, as `useListenable` gives it. What lies in a hidden tab or below another page
 * keeps what it knows until it is seen again, so that it takes no time from what the shopper sees.
 */
export function useHub<S>(select: (hub: AppState) => S): S {
  const place = use(PlaceContext);
  // Coming back on the stage redraws the view, which then reads anew.
  usePlace(({ offstage }) => offstage);
  const known = useRef<{ readonly value: S }>(undefined);
  return useListenable(useStore().hub, (hub) => {
    if (!known.current || !place.offstage) known.current = { value: select(hub) };
    return known.current.value;
  });
}
