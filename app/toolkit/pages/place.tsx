import { createContext, type ReactNode, use, useLayoutEffect, useMemo } from 'react';
import { useListenable } from '../use-listenable.tsx';
import styles from './place.module.css';
import { type Place, ViewPlace } from './view-place.ts';

export const PlaceContext = createContext(new ViewPlace());

/**
 * Where this view stands. The view is redrawn when that changes; with `select` only when the selected value
 * does. What is given back without `select` stays true after the view was drawn, also after a wait.
 */
export function usePlace(): Place;
export function usePlace<S>(select: (place: Place) => S): S;
export function usePlace(select?: (place: Place) => unknown): unknown {
  const place = use(PlaceContext);
  const selected = useListenable(place, select ?? everything);
  return select ? selected : place;
}

function everything({ isCurrent, mayAnimate, offstage, applicationState }: Place) {
  return [isCurrent, mayAnimate, offstage, applicationState];
}

/**
 * A part of the screen that can be taken off the stage: it stays alive with its scroll positions, but is
 * neither drawn nor reachable, and its animations rest. `still` rests the animations alone.
 */
export function PlaceScope({
  offstage = false,
  still = false,
  className = '',
  children,
}: {
  offstage?: boolean;
  still?: boolean;
  className?: string;
  children: ReactNode;
}) {
  const parent = use(PlaceContext);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the place stays the same when its state changes
  const place = useMemo(() => new ViewPlace({ parent, offstage, still }), [parent]);
  useLayoutEffect(() => place.set({ offstage, still }), [place, offstage, still]);
  return (
    <div
      className={`${className} ${offstage ? styles.offstage : ''}`}
      inert={offstage}
      data-still={offstage || still || undefined}
    >
      <PlaceContext value={place}>{children}</PlaceContext>
    </div>
  );
}
