import type { Platform } from '../../platform/platform.ts';
import { CartScreen } from '../store/store-screen.tsx';

type PageTable = typeof import('../pages.tsx');

interface AwaitedPage {
  /** Asks for its code: that is on its way at once, and not only when something wants to draw it. */
  readonly code: () => Promise<unknown>;
  /** How the table of all pages calls it. */
  readonly view?: (table: PageTable) => { readonly fetch: () => Promise<void> };
}

/** The links that lead to a page of their own most often. */
const pages: readonly (readonly [path: string, page: AwaitedPage])[] = [
  [
    '/product/',
    { code: () => import('../product/product-screen.tsx'), view: ({ ProductScreen }) => ProductScreen },
  ],
  ['/cart/', { code: () => CartScreen.fetch() }],
  [
    '/checkout/',
    {
      code: () => import('../../features/checkout/view/checkout-screen.tsx'),
      view: ({ CheckoutScreen }) => CheckoutScreen,
    },
  ],
  [
    '/my-account/orders/',
    {
      code: () => import('../../features/orders/view/orders-screen.tsx'),
      view: ({ OrdersScreen }) => OrdersScreen,
    },
  ],
  [
    encodeURI('/پورتال-پشتیبانی/'),
    {
      code: () => import('../../features/messages/view/message-center-screen.tsx'),
      view: ({ MessageCenterScreen }) => MessageCenterScreen,
    },
  ],
  ['/favorites/', { code: () => import('../store/favorites/favorites-tab.tsx') }],
  ['/my-account/', { code: () => import('../../features/account/view/account-screen.tsx') }],
];
const inbox: AwaitedPage = {
  code: () => import('../../features/notices/view/account-notifications-screen.tsx'),
  view: ({ AccountNotificationsScreen }) => AccountNotificationsScreen,
};

/**
 * Asks for the code of the page that the shopper came for, while the hub that will open it is still on its way. Ends when
 * it can be drawn at once: what comes a moment after the first frame waits until that is painted.
 */
export async function fetchAwaitedPage({ awaitedLink }: Platform): Promise<void> {
  const page = awaitedLink ? pages.find(([path]) => awaitedLink.includes(path))?.[1] : inbox;
  try {
    await page?.code();
    if (page?.view) await page.view(await import('../pages.tsx')).fetch();
  } catch {
    // the page asks again
  }
}
