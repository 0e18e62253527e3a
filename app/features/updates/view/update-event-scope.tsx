import type { ReactNode } from 'react';
import type { UpdateEventSync } from '../update-event-sync.ts';

/** Lends the reports on updates, and the shopper's word on them, to the settings. @notAvailable */
export function UpdateEventScope({
  children,
}: {
  sync: UpdateEventSync;
  available: boolean;
  active: boolean;
  preference: boolean;
  setPreference: (allowed: boolean) => Promise<void>;
  children: ReactNode;
}) {
  return children;
}
