import { useLayoutEffect, useRef } from 'react';
import type { Listenable } from '../../../base/change-notifier.ts';
import type { ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';

export interface ChangingActions {
  readonly actions: () => readonly ZvObjectAction[];
  /** Gives notice when there may be other ones. */
  readonly changes: Listenable;
}

/** Stands beside what offers the actions, and tells when these are no longer the ones that it was opened with. */
export function ActionsWatch({ actions, changes, onChange }: ChangingActions & { onChange: () => void }) {
  const labels = useListenable(changes, () =>
    actions()
      .map(({ label }) => label)
      .join('\n'),
  );
  const opened = useRef(labels);
  useLayoutEffect(() => {
    if (labels !== opened.current) onChange();
  });
  return null;
}
