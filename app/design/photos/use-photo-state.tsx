import { useLayoutEffect, useReducer, useState } from 'react';
import type { Listenable } from '../../base/change-notifier.ts';

/**
 * The state of one photo, which lives and ends with its view. The view hears it from its first frame on, which
 * `useListenable` would miss: a picture that is decoded already is in that frame.
 */
export function usePhotoState<T extends Listenable & { release(): void }>(create: () => T): T {
  const [state] = useState(create);
  const [, redraw] = useReducer((drawings: number) => drawings + 1, 0);
  useLayoutEffect(() => {
    state.addListener(redraw);
    return () => {
      state.removeListener(redraw);
      state.release();
    };
  }, [state]);
  return state;
}
