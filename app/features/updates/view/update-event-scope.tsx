import type { ReactNode } from 'react';
import type { UpdateEventSync } from '../update-event-sync.ts';

/** Lends the reports on updates, and the shopper's word on them, to the settings. @notAvailable */
export function UpdateEventScope({
  children,
}: {
  /** None before the service is there, or where the application does not update itself. */
  sync: UpdateEventSync | undefined;
  available: boolean;
  active: boolean;
  preference: boolean;
  setPreference: (allowed: boolean) => Promise<void>;
  children: ReactNode;
}) {
  return children;
}
