import {
  createContext,
  type ReactNode,
  type RefObject,
  use,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { StateError } from '../../base/errors.ts';
import { useOptionalDevice } from '../device.tsx';
import { useListenable } from '../use-listenable.tsx';
import type { PageStackController } from './page-stack.ts';
import styles from './page-stack-view.module.css';
import { PlaceContext } from './place.tsx';
import { RouteFocus } from './route-focus.ts';
import { RouteContext, RouteLayer } from './route-layer.tsx';
import type { StackRoute } from './stack-route.ts';

interface Stacks {
  readonly nearest: PageStackController;
  readonly root: PageStackController;
  readonly topLayer: RefObject<HTMLElement | null>;
}

const StacksContext = createContext<Stacks | undefined>(undefined);

/**
 * Draws a page stack and answers system back for it, before the stacks that were there earlier. `onLeave`
 * is called for a back with nothing left to close; without it the wish goes on to whoever comes next.
 */
export function PageStack({
  controller,
  onLeave,
}: {
  controller: PageStackController;
  onLeave?: () => void;
}) {
  const around = use(StacksContext);
  const host = use(RouteContext);
  const place = use(PlaceContext);
  const device = useOptionalDevice();
  const drawn = useListenable(controller, (stack) => stack.drawn);
  const element = useRef<HTMLDivElement>(null);
  const focus = useMemo(() => new RouteFocus(), []);

  useLayoutEffect(() => {
    controller.host = host;
    const detach = controller.attach();
    const unwatch = focus.watch(controller);
    return () => {
      unwatch();
      detach();
    };
  }, [controller, host, focus]);

  const goBack = useEffectEvent(() => {
    if (place.offstage) return false;
    if (controller.maybePop()) return true;
    onLeave?.();
    return onLeave !== undefined;
  });
  // A nested stack goes back before the page that holds it does.
  useEffect(() => (host ? host.guard(() => goBack()) : device?.onBack(() => goBack())), [host, device]);

  const closeByKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
    // For a page Escape means nothing here.
    if (controller.top.kind === 'page' || !controller.top.isCurrent || place.offstage) return;
    event.preventDefault();
    if (!event.repeat) controller.maybePop();
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => closeByKey(event);
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, []);

  const ownTopLayer = useRef<HTMLDivElement>(null);
  const root = around?.root ?? controller;
  const topLayer = around ? around.topLayer : ownTopLayer;
  const stacks = useMemo(() => ({ nearest: controller, root, topLayer }), [controller, root, topLayer]);
  return (
    <StacksContext value={stacks}>
      <div ref={element} className={styles.stack}>
        {drawn.map((route) => (
          <RouteLayer key={route.id} route={route} stack={element} focus={focus} />
        ))}
        {around ? null : <div ref={ownTopLayer} className={styles.top} />}
      </div>
    </StacksContext>
  );
}

/** The stack on which this view lies. */
export function usePageStack(): PageStackController {
  return useStacks().nearest;
}

/** The stack that holds all others: what opens there lies over everything. */
export function useRootPageStack(): PageStackController {
  return useStacks().root;
}

/** How the route that holds a view stands. A view outside any stack counts as being on top. */
export interface RouteStanding {
  /** For questions after a wait: it always tells the present. */
  readonly route: StackRoute | undefined;
  readonly isCurrent: boolean;
  readonly isFirst: boolean;
  /** Something lies below, so that a back button makes sense. */
  readonly canPop: boolean;
  /** Its entrance has ended, and nothing is drawn over it. */
  readonly isSettled: boolean;
}

export function useRoute(): RouteStanding {
  const route = use(RouteContext);
  return useListenable(use(PlaceContext), () => ({
    route,
    isCurrent: route?.isCurrent ?? true,
    isFirst: route?.isFirst ?? true,
    canPop: route?.isFirst === false,
    isSettled: route?.isSettled ?? true,
  }));
}

/**
 * Asks `refuse` whenever the shopper wants to leave this route: true keeps it open. What back means instead,
 * such as one step back in a form, can be done right there.
 */
export function useBackGuard(refuse: () => boolean): void {
  const route = use(RouteContext);
  const place = use(PlaceContext);
  // What stands in a hidden tab has no say.
  const refuses = useEffectEvent(() => !place.offstage && refuse());
  // Whoever sees the page may already go back.
  useLayoutEffect(() => route?.guard(() => refuses()), [route]);
}

/**
 * Puts its children over all routes, where they take no touches unless their style asks for them. For what comes up
 * later: with the very first view there is no such place yet.
 */
export function TopLayer({ children }: { children: ReactNode }) {
  const { current } = useStacks().topLayer;
  return current ? createPortal(children, current) : null;
}

function useStacks(): Stacks {
  const stacks = use(StacksContext);
  if (!stacks) throw new StateError('No page stack around this view');
  return stacks;
}
