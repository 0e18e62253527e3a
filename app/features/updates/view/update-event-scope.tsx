import { createContext, type ReactNode, use, useMemo } from 'react';
import type { UpdateEventSync } from '../update-event-sync.ts';

export interface UpdateEventChoice {
  /** The shop takes such reports. */
  readonly available: boolean;
  /** The shopper allows them. */
  readonly preference: boolean;
  readonly setPreference: (allowed: boolean) => Promise<void>;
}

const ChoiceContext = createContext<UpdateEventChoice | undefined>(undefined);
const SyncContext = createContext<UpdateEventSync | undefined>(undefined);

/** The shopper's word on reports of updates; nothing outside the scope. */
export function useUpdateEventChoice(): UpdateEventChoice | undefined {
  return use(ChoiceContext);
}

/** Who hears how an update goes; nobody outside the scope or while that is not to be told. */
export function useUpdateEvents(): UpdateEventSync | undefined {
  return use(SyncContext);
}

/** Lends the shopper's word on reports of updates to the settings, and whoever takes them to the update screen. */
export function UpdateEventScope({
  sync,
  available,
  active,
  preference,
  setPreference,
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
  const choice = useMemo(
    () => ({ available, preference, setPreference }),
    [available, preference, setPreference],
  );
  return (
    <ChoiceContext value={choice}>
      <SyncContext value={available && active && preference ? sync : undefined}>{children}</SyncContext>
    </ChoiceContext>
  );
}
