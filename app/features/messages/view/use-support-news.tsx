import { useEffect, useEffectEvent } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';

/** Runs `onNews` whenever the support has said or changed something since this view was opened. */
export function useSupportNews(onNews: () => void): void {
  const hub = useAppState();
  const tell = useEffectEvent(onNews);
  useEffect(() => {
    let seen = hub.messageRevision;
    const listen = () => {
      if (hub.messageRevision === seen) return;
      seen = hub.messageRevision;
      tell();
    };
    hub.addListener(listen);
    return () => hub.removeListener(listen);
  }, [hub]);
}
