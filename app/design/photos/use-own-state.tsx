import { useLayoutEffect, useState } from 'react';

/** A state that lives and ends with its view. */
export function useOwnState<T extends { release(): void }>(create: () => T): T {
  const [state] = useState(create);
  useLayoutEffect(() => () => state.release(), [state]);
  return state;
}
