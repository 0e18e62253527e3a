import { createContext, type ReactNode, use, useEffect, useMemo, useRef } from 'react';
import type { Listenable } from '../base/change-notifier.ts';
import { StateError } from '../base/errors.ts';
import { usePageStack } from '../toolkit/pages/page-stack-view.tsx';
import { PlaceContext } from '../toolkit/pages/place.tsx';
import { useListenable } from '../toolkit/use-listenable.tsx';
import type { AppState } from './app-state.ts';
import { Pages, type RouteOfPage } from './pages.ts';

interface HubScopeParts {
  readonly hub: AppState;
  /** Draws the pages that are opened by their description. */
  readonly routeOf: RouteOfPage;
}

const HubContext = createContext<HubScopeParts | undefined>(undefined);

/** Provider of the hub, and of the way to all pages, for every view inside. */
export function HubScope({ hub, routeOf, children }: HubScopeParts & { children: ReactNode }) {
  const scope = useMemo(() => ({ hub, routeOf }), [hub, routeOf]);
  return <HubContext value={scope}>{children}</HubContext>;
}

function useHubScope(): HubScopeParts {
  const scope = use(HubContext);
  if (!scope) throw new StateError('No hub around this view');
  return scope;
}

/** The hub, to act through it. What a view shows of it comes from `useHub`. */
export function useAppState(): AppState {
  return useHubScope().hub;
}

/**
 * Subscribes the view to the hub, as `useListenable` does. What lies in a hidden tab or below another page keeps what
 * it knows until it is seen again, so that it takes no time from what the shopper sees.
 */
export function useHub<S>(select: (hub: AppState) => S): S {
  const hub = useAppState();
  const place = use(PlaceContext);
  // Coming back on the stage is news too.
  const news = useMemo(() => newsOf(hub, place), [hub, place]);
  const known = useRef<{ readonly value: S }>(undefined);
  return useListenable(news, () => {
    if (!known.current || !place.offstage) known.current = { value: select(hub) };
    return known.current.value;
  });
}

/** Registers a product as visible while this view can be seen, which keeps its price and stock up to date. */
export function useInSight(productId: number): void {
  const { inSight } = useAppState();
  const place = use(PlaceContext);
  useEffect(() => inSight.show(productId, place), [inSight, productId, place]);
}

/** How far the shop is with new photos. The view is drawn again when it gets further with those of these products. */
export function usePhotoStage(...productIds: readonly number[]): AppState['photoStage'] {
  useHub((hub) => productIds.map(hub.photoNews));
  return useAppState().photoStage;
}

function newsOf(...sources: readonly Listenable[]): Listenable {
  return {
    get revision() {
      return sources.reduce((sum, { revision }) => sum + revision, 0);
    },
    addListener: (listener) => {
      for (const source of sources) source.addListener(listener);
    },
    removeListener: (listener) => {
      for (const source of sources) source.removeListener(listener);
    },
  };
}

export function useRouteOfPage(): RouteOfPage {
  return useHubScope().routeOf;
}

/** Opens pages on the stack that this view belongs to. */
export function usePages(): Pages {
  const stack = usePageStack();
  const routeOf = useRouteOfPage();
  return useMemo(() => new Pages(stack, routeOf), [stack, routeOf]);
}
