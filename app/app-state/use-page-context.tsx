/*
 * Gathers the route, toasts, device and page stacks around a view into one memoised object with
 * two levels: the view's own page, and `root` for the root stack. State is read through getters,
 * so code that holds the object across an await sees the present answer.
 */
import { use, useMemo } from 'react';
import { ToastsContext } from '../design/use-view-context.tsx';
import { useOptionalDevice } from '../toolkit/device.tsx';
import { usePageStack, useRootPageStack } from '../toolkit/pages/page-stack-view.tsx';
import { RouteContext } from '../toolkit/pages/route-layer.tsx';
import { useRouteOfPage } from './hub-scope.tsx';
import type { PageContext } from './page-context.ts';
import { Pages } from './pages.ts';

/** The page on which a view stands, for whatever is done on its behalf. Valid as long as the page is. */
export function usePageContext(): PageContext {
  const route = use(RouteContext);
  const toasts = use(ToastsContext);
  const device = useOptionalDevice();
  const stack = usePageStack();
  const rootStack = useRootPageStack();
  const routeOf = useRouteOfPage();
  return useMemo(() => {
    const root: PageContext = {
      get mounted() {
        return rootStack.isShown;
      },
      get isCurrent() {
        return rootStack.isShown;
      },
      // A getter, because `root` is not yet initialised while this literal is evaluated; a plain
      // property would throw.
      get root() {
        return root;
      },
      stack: rootStack,
      pages: new Pages(rootStack, routeOf),
      toasts,
      device,
    };
    return {
      get mounted() {
        // Without a route around the view, the root stack alone decides.
        return rootStack.isShown && (route?.isActive ?? true);
      },
      get isCurrent() {
        return rootStack.isShown && (route?.isCurrent ?? true);
      },
      root,
      stack,
      pages: new Pages(stack, routeOf),
      toasts,
      device,
    };
  }, [route, toasts, device, stack, rootStack, routeOf]);
}
