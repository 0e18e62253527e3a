import { useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';

/** True for a moment after the start, as long as nobody knows whether somebody is signed in: a page says neither. */
export function useRestoring(): boolean {
  const { auth } = useAppState();
  const [restoring, setRestoring] = useState(() => auth.restoring);
  useEffect(() => {
    if (restoring) void auth.restoreIfNeeded().then(() => setRestoring(false));
  }, [auth, restoring]);
  return restoring;
}
