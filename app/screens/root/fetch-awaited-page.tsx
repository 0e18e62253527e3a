import type { Platform } from '../../platform/platform.ts';

/** The links that lead to a page of their own most often, and the code of that page. */
const pages: readonly (readonly [path: string, fetch: () => Promise<unknown>])[] = [
  ['/product/', () => import('../product/product-screen.tsx')],
  ['/cart/', () => import('../../features/cart/view/cart-screen.tsx')],
  ['/checkout/', () => import('../../features/checkout/view/checkout-screen.tsx')],
  ['/my-account/orders/', () => import('../../features/orders/view/orders-screen.tsx')],
  [encodeURI('/پورتال-پشتیبانی/'), () => import('../../features/messages/view/message-center-screen.tsx')],
  ['/favorites/', () => import('../store/favorites/favorites-tab.tsx')],
  ['/my-account/', () => import('../../features/account/view/account-screen.tsx')],
];

/** Asks for the code of the page that the shopper came for, while the hub that will open it is still on its way. */
export function fetchAwaitedPage({ awaitedLink }: Platform): void {
  const fetch = awaitedLink
    ? pages.find(([path]) => awaitedLink.includes(path))?.[1]
    : () => import('../../features/notices/view/account-notifications-screen.tsx');
  fetch?.().catch(() => undefined); // the page asks again
}
