import type { ReactNode } from 'react';
import type { AppState } from '../../../app-state/app-state.ts';

/** Feeds the widgets on the phone's home screen. Not available yet: they stay empty. */
export function HomeWidgetHost({ children }: { state: AppState; children: ReactNode }) {
  return children;
}
