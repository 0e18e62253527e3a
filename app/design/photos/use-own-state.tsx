import { useLayoutEffect, useState } from 'react';

/** View model of one view: it is created with it, and disposed of with it. */
export function useOwnState<T extends { release(): void }>(create: () => T): T {
  const [state] = useState(create);
  useLayoutEffect(() => () => state.release(), [state]);
  return state;
}
