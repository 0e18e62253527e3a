/*
 * Gathers what product actions need from the surrounding React contexts into one object for the
 * page, with a second one for the root stack inside it. Whether a page is mounted or current is
 * answered by getters, so an action that finishes late gets the present answer and not that of the
 * render it began in.
 */
import { use, useMemo } from 'react';
import { useRouteOfPage } from '../../../app-state/hub-scope.tsx';
import { Pages } from '../../../app-state/pages.ts';
import { ToastsContext } from '../../../design/use-view-context.tsx';
import { useOptionalDevice } from '../../../toolkit/device.tsx';
import { usePageStack, useRootPageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { RouteContext } from '../../../toolkit/pages/route-layer.tsx';
import type { ProductContext } from './product-context.ts';

/** What the product actions ask for. It stays valid as long as the page does, whichever view has asked. */
export function useProductContext(): ProductContext {
  const route = use(RouteContext);
  const toasts = use(ToastsContext);
  const device = useOptionalDevice();
  const stack = usePageStack();
  const rootStack = useRootPageStack();
  const routeOf = useRouteOfPage();
  // The same object is kept between renders until one of the listed sources changes.
  return useMemo(() => {
    const root: ProductContext = {
      get mounted() {
        return rootStack.isShown;
      },
      get isCurrent() {
        return rootStack.isShown;
      },
      // The root's own root is itself, so an action can ask for root from either object.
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
        // Without a surrounding route only the root stack decides.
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
