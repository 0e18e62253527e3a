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

/** The shopper's consent to update telemetry; nothing outside the scope. */
export function useUpdateEventChoice(): UpdateEventChoice | undefined {
  return use(ChoiceContext);
}

/** Reports how an update goes; nothing outside the scope or while that is not to be told. */
export function useUpdateEvents(): UpdateEventSync | undefined {
  return use(SyncContext);
}

/** Provider of update telemetry: the shopper's consent for the settings, and the reports for the update screen. */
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
