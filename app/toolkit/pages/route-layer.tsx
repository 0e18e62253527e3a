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
import { RouteFailureBoundary } from './failure-boundary.tsx';
import { PlaceContext } from './place.tsx';
import type { RouteFocus } from './route-focus.ts';
import styles from './route-layer.module.css';
import { RouteMotion } from './route-motion.ts';
import type { RoutePhase, StackRoute } from './stack-route.ts';
import { standardTransitions } from './transitions.ts';
import { ViewPlace } from './view-place.ts';

export const RouteContext = createContext<StackRoute | undefined>(undefined);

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
  useMotion(route, phase, stack, layer);

  useLayoutEffect(() => {
    if (isTop && layer.current) focus.enter(route, layer.current);
  }, [isTop, route, focus]);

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
          role={route.kind === 'page' ? 'group' : undefined}
          data-kind={route.kind}
          data-still={isCovered || undefined}
          inert={!isTop}
          tabIndex={-1}
        >
          <RouteFailureBoundary route={route}>{content}</RouteFailureBoundary>
        </div>
      </PlaceContext>
    </RouteContext>
  );
});

/** Plays the transitions of a route and tells its stack when they have ended. */
function useMotion(
  route: StackRoute,
  phase: RoutePhase,
  stack: RefObject<HTMLDivElement | null>,
  layer: RefObject<HTMLDivElement | null>,
): void {
  const reducedMotion = useDeviceSettings((settings) => settings.reducedMotion);
  const motion = useMemo(() => new RouteMotion(), []);
  const played = useRef<RoutePhase>(undefined);
  const start = useEffectEvent((direction: 'enter' | 'leave') => {
    if (reducedMotion || !stack.current || !layer.current) return [];
    const below = layer.current.previousElementSibling;
    return (route.transition ?? standardTransitions[route.kind])[direction]({
      stack: stack.current,
      layer: layer.current,
      below: below instanceof HTMLElement ? below : undefined,
      rightToLeft: getComputedStyle(stack.current).direction === 'rtl',
    });
  });
  useLayoutEffect(() => {
    if (played.current === phase || (phase !== 'entering' && phase !== 'leaving')) return;
    played.current = phase;
    void motion
      .play(() => start(phase === 'entering' ? 'enter' : 'leave'))
      .then(() => {
        if (route.phase !== phase) return;
        if (phase === 'entering') route.stack.arrived(route);
        else route.stack.departed(route);
        motion.release();
      });
  }, [phase, route, motion]);
}
