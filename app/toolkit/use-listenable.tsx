import { useCallback, useRef, useSyncExternalStore } from 'react';
import type { Listenable } from '../base/change-notifier.ts';

/**
 * Redraws the calling view when `listenable` gives notice; with `select` only when the selected value
 * has changed. Lists and plain objects are compared member by member, so several values can be selected
 * at once. A list that was changed in place looks unchanged: select its length or a revision as well.
 */
export function useListenable<T extends Listenable>(listenable: T): T;
export function useListenable<T extends Listenable, S>(
  listenable: T,
  select: (listenable: T) => S,
  isEqual?: (a: S, b: S) => boolean,
): S;
export function useListenable<T extends Listenable>(
  listenable: T,
  select?: (listenable: T) => unknown,
  isEqual: (a: unknown, b: unknown) => boolean = sameMembers,
): unknown {
  const shown = useRef<unknown>(undefined);
  const subscribe = useCallback(
    (listener: () => void) => {
      listenable.addListener(listener);
      return () => listenable.removeListener(listener);
    },
    [listenable],
  );
  const selected = useSyncExternalStore(subscribe, () => {
    if (!select) return listenable.revision;
    const next = select(listenable);
    // An equal value keeps its identity, which is what React compares.
    return isEqual(shown.current, next) ? shown.current : (shown.current = next);
  });
  return select ? selected : listenable;
}

export function sameMembers(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((member, index) => Object.is(member, b[index]));
  }
  if (!isPlainObject(a) || !isPlainObject(b)) return false;
  const names = Object.keys(a);
  return (
    names.length === Object.keys(b).length &&
    names.every((name) => Object.hasOwn(b, name) && Object.is(a[name], b[name]))
  );
}

function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}
