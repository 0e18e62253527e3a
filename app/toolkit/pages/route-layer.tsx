import {
  createContext,
  memo,
  type ReactNode,
  type RefObject,
  use,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import { classNames } from '../class-names.ts';
import { useDeviceSettings } from '../device.tsx';
import { useListenable } from '../use-listenable.tsx';
import { Entrance } from './entrance.ts';
import { RouteFailureBoundary } from './failure-boundary.tsx';
import { PlaceContext } from './place.tsx';
import type { RouteFocus } from './route-focus.ts';
import styles from './route-layer.module.css';
import { RouteMotion } from './route-motion.ts';
import type { RoutePhase, StackRoute } from './stack-route.ts';
import { standardTransitions } from './transitions.ts';
import { ViewPlace } from './view-place.ts';

export const RouteContext = createContext<StackRoute | undefined>(undefined);
export const EntranceContext = createContext<Entrance | undefined>(undefined);

/**
 * One route on the screen. Only the topmost can be reached; those that a page hides are neither laid out nor
 * painted. What the route shows is drawn once and follows its own objects.
 */
export const RouteLayer = memo(function RouteLayer({
  route,
  stack,
  focus,
}: {
  route: StackRoute;
  stack: RefObject<HTMLDivElement | null>;
  focus: RouteFocus;
}) {
  const parent = use(PlaceContext);
  const place = useMemo(() => new ViewPlace({ parent, route }), [parent, route]);
  const content = useMemo(() => route.draw() as ReactNode, [route]);
  const { phase, isTop, isCovered } = useListenable(route.stack, () => ({
    phase: route.phase,
    isTop: route.stack.top === route,
    isCovered: route.isCovered,
  }));
  const layer = useRef<HTMLDivElement>(null);
  const entrance = useMemo(() => new Entrance(), []);
  useMotion(route, phase, entrance, stack, layer);

  useLayoutEffect(() => {
    if (!isTop) return;
    entrance.whenFree(() => {
      if (layer.current && route.stack.top === route) focus.enter(route, layer.current);
    });
  }, [isTop, route, focus, entrance]);

  return (
    <RouteContext value={route}>
      <PlaceContext value={place}>
        <div
          ref={layer}
          className={classNames(
            styles.layer,
            isCovered && styles.covered,
            phase === 'entering' && styles.entering,
            phase === 'leaving' && styles.leaving,
          )}
          role={route.kind === 'page' ? 'main' : undefined}
          data-kind={route.kind}
          data-still={isCovered || undefined}
          inert={!isTop}
          tabIndex={-1}
        >
          <EntranceContext value={entrance}>
            <RouteFailureBoundary route={route}>{content}</RouteFailureBoundary>
          </EntranceContext>
        </div>
      </PlaceContext>
    </RouteContext>
  );
});

/** Marks a route that waits at the door. */
const awaited = 'data-awaited';

/** So long a page waits for a menu that is closing. */
const clearedMs = 60;

/** Down to the next page, without what waits at the door or goes by itself. */
function seenBelow(layer: HTMLElement): readonly HTMLElement[] {
  const seen: HTMLElement[] = [];
  let other = layer.previousElementSibling;
  for (; other instanceof HTMLElement; other = other.previousElementSibling) {
    if (other.hasAttribute(awaited) || other.classList.contains(styles.leaving ?? '')) continue;
    seen.push(other);
    if (other.dataset.kind === 'page') break;
  }
  return seen;
}

/**
 * The menu from which a page was opened, or a dialog, may still be closing: it is gone before the page comes into sight.
 * Else its letters would stand beside the page, or shine through.
 */
function clearTheWay(layer: HTMLElement, arrival: readonly Animation[]): void {
  let delay = 0;
  let other = layer.previousElementSibling;
  for (; other instanceof HTMLElement; other = other.previousElementSibling) {
    if (other.dataset.kind === 'page') break;
    if (!other.classList.contains(styles.leaving ?? '')) continue;
    delay = clearedMs;
    other.animate({ opacity: 0 }, { duration: delay, fill: 'forwards' });
  }
  if (delay > 0) for (const { effect } of arrival) effect?.updateTiming({ delay });
}

/** Plays the transitions of a route and tells its stack when they have ended. */
function useMotion(
  route: StackRoute,
  phase: RoutePhase,
  entrance: Entrance,
  stack: RefObject<HTMLDivElement | null>,
  layer: RefObject<HTMLDivElement | null>,
): void {
  const reducedMotion = useDeviceSettings((settings) => settings.reducedMotion);
  const motion = useMemo(() => new RouteMotion(), []);
  const played = useRef<RoutePhase>(undefined);
  // It may go without a motion to its end, as when another takes its place, and would keep the page below as it was.
  useLayoutEffect(() => () => motion.release(), [motion]);
  const start = useEffectEvent((direction: 'enter' | 'leave') => {
    if (reducedMotion || route.isCovered || !stack.current || !layer.current) return [];
    // It was never seen.
    if (direction === 'leave' && layer.current.hasAttribute(awaited)) return [];
    const animations = (route.transition ?? standardTransitions[route.kind])[direction]({
      stack: stack.current,
      layer: layer.current,
      below: seenBelow(layer.current),
      rightToLeft: getComputedStyle(stack.current).direction === 'rtl',
    });
    if (direction === 'enter' && route.kind === 'page') clearTheWay(layer.current, animations);
    return animations;
  });
  // What was opened before anything is drawn takes no motion, but waits at the door as well.
  useLayoutEffect(() => {
    if (route.phase !== 'shown' || route.isFirst || !entrance.isHeld) return;
    layer.current?.toggleAttribute(awaited, true);
    entrance.whenFree(() => layer.current?.removeAttribute(awaited));
  }, [route, entrance, layer]);
  useLayoutEffect(() => {
    if (played.current === phase || (phase !== 'entering' && phase !== 'leaving')) return;
    played.current = phase;
    const play = () =>
      void motion
        .play(() => start(phase === 'entering' ? 'enter' : 'leave'))
        .then(() => {
          if (route.phase !== phase) return;
          if (phase === 'entering') route.stack.arrived(route);
          else route.stack.departed(route);
          motion.release();
        });
    if (phase === 'leaving') {
      play();
      return;
    }
    layer.current?.toggleAttribute(awaited, entrance.isHeld);
    const enter = () => {
      if (route.phase !== 'entering') return;
      layer.current?.removeAttribute(awaited);
      play();
    };
    // A photo, to which a transition may aim, is put on its page right after that.
    entrance.whenFree(() => queueMicrotask(enter));
  }, [phase, route, motion, entrance, layer]);
}
