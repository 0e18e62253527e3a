/*
 * Builds the context that product actions hold on to, also across a wait. The hooks collect route,
 * toasts, device and both stacks, and the memo joins them into a context for the page and a `root`
 * for the whole application, replaced only when one of them changes.
 */
import { use, useMemo } from 'react';
import { ToastsContext } from '../../design/use-view-context.tsx';
import { useOptionalDevice } from '../../toolkit/device.tsx';
import { usePageStack, useRootPageStack } from '../../toolkit/page-stack-view.tsx';
import { RouteContext } from '../../toolkit/route-layer.tsx';
import { CompareScreen, LoginScreen, StoreLinkScreen } from '../pages.tsx';
import type { ProductActionPages, ProductContext } from './product-context.ts';

const pages: ProductActionPages = {
  login: ({ auth }) => <LoginScreen auth={auth} />,
  comparison: (state) => <CompareScreen state={state} />,
  checkout: (state, link, onOpenCart) => (
    <StoreLinkScreen state={state} link={link} onOpenCart={onOpenCart} />
  ),
};

/** What the product actions ask for. It stays valid as long as the page does, whichever view has asked. */
export function useProductContext(): ProductContext {
  const route = use(RouteContext);
  const toasts = use(ToastsContext);
  const device = useOptionalDevice();
  const stack = usePageStack();
  const rootStack = useRootPageStack();
  return useMemo(() => {
    const root: ProductContext = {
      get mounted() {
        return rootStack.isShown;
      },
      get isCurrent() {
        return rootStack.isShown;
      },
      // A getter, because `root` has no value yet while its own literal is being evaluated.
      get root() {
        return root;
      },
      stack: rootStack,
      toasts,
      device,
      pages,
    };
    return {
      // Worked out at each reading, so an action that has waited sees the present state. Outside a
      // route, the root stack decides alone.
      get mounted() {
        return rootStack.isShown && (route?.isActive ?? true);
      },
      get isCurrent() {
        return rootStack.isShown && (route?.isCurrent ?? true);
      },
      root,
      stack,
      toasts,
      device,
      pages,
    };
  }, [route, toasts, device, stack, rootStack]);
}
