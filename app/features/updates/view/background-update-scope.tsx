import { createContext, type ReactNode, use } from 'react';
import { silence } from '../../../base/change-notifier.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { BackgroundUpdateController } from '../background-update-controller.ts';

const UpdatesContext = createContext<Readonly<BackgroundUpdateController> | undefined>(undefined);

/** Provider of the phone's update service. */
export function BackgroundUpdateScope({
  notifier,
  children,
}: {
  /** None before the service is there, or where the application does not update itself. */
  notifier: Readonly<BackgroundUpdateController> | undefined;
  children: ReactNode;
}) {
  return <UpdatesContext value={notifier}>{children}</UpdatesContext>;
}

/** The update service, or none outside its scope. Redraws the view when it changes. */
export function useBackgroundUpdates(): Readonly<BackgroundUpdateController> | undefined {
  const updates = use(UpdatesContext);
  useListenable(updates ?? silence);
  return updates;
}
