import type { ReactNode } from 'react';

/** Feeds the widgets on the phone's home screen. They stay empty: @notAvailable */
export function HomeWidgetHost({ children }: { children: ReactNode }) {
  return children;
}
