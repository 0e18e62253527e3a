import { useLayoutEffect, useReducer, useRef } from 'react';
import type { Listenable } from '../base/change-notifier.ts';
import { sameItems } from '../base/same-items.ts';

/**
 * Redraws the calling view when `listenable` gives notice; with `select` only when the selected value
 * has changed. Lists and plain objects are compared member by member, so several values can be selected
 * at once. A list that was changed in place looks unchanged: select its length or a revision as well.
 */
export function useListenable<T extends Listenable>(listenable: T): T;
export function useListenable<T extends Listenable, S>(listenable: T, select: (listenable: T) => S): S;
export function useListenable<T extends Listenable>(
  listenable: T,
  select?: (listenable: T) => unknown,
): unknown {
  const [, redraw] = useReducer((drawings: number) => drawings + 1, 0);
  const latest = useRef<Reading>(undefined);
  const read = (): unknown => {
    if (!select) return listenable.revision;
    const next = select(listenable);
    const last = latest.current?.last;
    // An equal value keeps its identity, so that who compares it finds nothing new.
    return sameMembers(last, next) ? last : next;
  };
  const drawn = read();
  latest.current = { read, last: drawn };

  // A list is full of listening views, so this costs less than `useSyncExternalStore`: one effect, run once.
  useLayoutEffect(() => {
    const hear = (): void => {
      if (hasNews(latest.current)) redraw();
    };
    listenable.addListener(hear);
    hear(); // of what has happened since the view was drawn
    return () => listenable.removeListener(hear);
  }, [listenable]);
  return select ? drawn : listenable;
}

interface Reading {
  readonly read: () => unknown;
  /** What the view shows. */
  readonly last: unknown;
}

function hasNews(reading: Reading | undefined): boolean {
  try {
    return !Object.is(reading?.read(), reading?.last);
  } catch {
    // The view is about to go with what it reads; if not, it fails where a failure is seen.
    return true;
  }
}

function sameMembers(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a) && Array.isArray(b)) return sameItems(a, b);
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
