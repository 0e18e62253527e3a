import { type ReactNode, useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { BackgroundUpdateStatus } from '../background-update-status.ts';
import { InstalledAppVersion } from '../installed-app-version.ts';
import { bestKnownVersion } from './best-known-version.ts';

/** Draws from the best known description of the installed version; the phone is asked once when none has a name. */
export function InstalledVersionBuilder({
  installed,
  status,
  builder,
}: {
  installed?: InstalledAppVersion | undefined;
  status?: BackgroundUpdateStatus | undefined;
  builder: (installed: InstalledAppVersion | undefined) => ReactNode;
}) {
  const { platform } = useAppState();
  const [answer, setAnswer] = useState<InstalledAppVersion>();
  const chosen = bestKnownVersion(installed, status);
  const isNameless = chosen?.versionName === undefined;
  const [isAsked, setAsked] = useState(false);
  if (isNameless && !isAsked) setAsked(true);
  useEffect(() => {
    if (!isAsked) return;
    let isWanted = true;
    InstalledAppVersion.read(platform.channels)
      .then((version) => {
        if (isWanted) setAnswer(version);
      })
      .catch(() => undefined); // what is known already is shown
    return () => {
      isWanted = false;
    };
  }, [isAsked, platform]);
  return builder(isNameless ? (answer ?? chosen) : chosen);
}
