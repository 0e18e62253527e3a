import type { ReactNode } from 'react';

/** Feeds the widgets on the phone's home screen. Not available yet: they stay empty. */
export function HomeWidgetHost({ children }: { children: ReactNode }) {
  return children;
}
