import type { ReactNode } from 'react';
import { routeOfPage } from '../screens/pages.tsx';
import type { AppState } from './app-state.ts';
import { HubScope } from './hub-scope.tsx';
import type { RouteOfPage } from './pages.ts';

interface TestHubProps {
  /** The hub itself, or as much of it as the views inside ask for. */
  readonly hub: Partial<AppState>;
  readonly routeOf?: RouteOfPage;
  readonly children: ReactNode;
}

/** For a test whose shopper is quicker than what heals by itself. */
export const noRecovery = { keep: () => () => undefined, insist: <T,>(read: () => Promise<T>) => read() };

/** What `renderPage` puts around pages that read the hub or open other pages. */
export function TestHub({ hub, routeOf = routeOfPage, children }: TestHubProps) {
  // A part of the hub has no shop that could come back.
  if (!('recovery' in hub)) Object.assign(hub, { recovery: noRecovery });
  return (
    <HubScope hub={hub as AppState} routeOf={routeOf}>
      {children}
    </HubScope>
  );
}
