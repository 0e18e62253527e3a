/** The links that lead to a page of their own most often, and the code of that page. */
const pages: readonly (readonly [path: string, fetch: () => Promise<unknown>])[] = [
  ['/product/', () => import('../product/product-screen.tsx')],
  ['/cart/', () => import('../../features/cart/view/cart-screen.tsx')],
  ['/checkout/', () => import('../../features/checkout/view/checkout-screen.tsx')],
  ['/my-account/orders/', () => import('../../features/orders/view/orders-screen.tsx')],
  [encodeURI('/پورتال-پشتیبانی/'), () => import('../../features/messages/view/message-center-screen.tsx')],
];

/** Asks for the code of the page that a link shows, while the hub that will open it is still on its way. */
export function fetchLinkedPage(link: string): void {
  const fetch = pages.find(([path]) => link.includes(path))?.[1];
  fetch?.().catch(() => undefined); // the page asks again
}
