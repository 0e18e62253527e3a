/*
 * Turns the description of a page into the options with which it is opened. `routeOfPage` looks up
 * the entry for the page's `kind`, and that entry gives a name, where the page has one, and a
 * `view` function that draws the screen from what the description carries. Plain pages return
 * these options directly, while overlays have them wrapped by `dialogRoute` or `sheetRoute`. The
 * screens come through `lazyScreen`, so an entry can refer to a screen before its module has been
 * loaded.
 */
import type { PageKind, PageOf } from '../app-state/page.ts';
import type { RouteOfPage } from '../app-state/pages.ts';
import type { StoreLinkKind } from '../domain/store-link.ts';
import { checkoutPath, loginPath, paymentName, productPath } from '../features/links/page-paths.ts';
import { PwaRoute } from '../features/links/pwa-route.ts';
import { dialogRoute } from '../toolkit/overlays/dialog.tsx';
import { sheetRoute } from '../toolkit/overlays/sheet.tsx';
import { lazyScreen } from '../toolkit/pages/lazy-screen.tsx';
import type { RouteOptions } from '../toolkit/pages/stack-route.ts';

// The code of each page is fetched when it is first opened.
const ProductScreen = lazyScreen(async () => (await import('./product/product-screen.tsx')).ProductScreen);
/**
 * The loader awaits the module and picks the named export, so that its promise gives the component
 * and not the module around it. The path is written out in the loader, because a bundler must be
 * able to read it in the source to split the module off.
 */
const ProductGallery = lazyScreen(
  async () => (await import('../features/gallery/view/product-gallery.tsx')).ProductGallery,
);
const AccountMergeScreen = lazyScreen(
  async () => (await import('../features/account-merge/view/account-merge-screen.tsx')).AccountMergeScreen,
);
const AccountNotificationsScreen = lazyScreen(
  async () =>
    (await import('../features/notices/view/account-notifications-screen.tsx')).AccountNotificationsScreen,
);
const AccountAddresses = lazyScreen(
  async () => (await import('../features/addresses/view/account-addresses.tsx')).AccountAddresses,
);
const SavedAddressesScreen = lazyScreen(
  async () => (await import('../features/addresses/view/saved-addresses-screen.tsx')).SavedAddressesScreen,
);
const AddressLocationPicker = lazyScreen(
  async () => (await import('../features/addresses/view/address-location-picker.tsx')).AddressLocationPicker,
);
const CheckoutScreen = lazyScreen(
  async () => (await import('../features/checkout/view/checkout-screen.tsx')).CheckoutScreen,
);
const PaymentScreen = lazyScreen(
  async () => (await import('../features/checkout/view/payment-screen.tsx')).PaymentScreen,
);
const BusinessInfoScreen = lazyScreen(
  async () => (await import('../features/shop-information/view/business-info-screen.tsx')).BusinessInfoScreen,
);
const StoreRatesScreen = lazyScreen(
  async () => (await import('../features/shop-information/view/store-rates-screen.tsx')).StoreRatesScreen,
);
const CompareScreen = lazyScreen(
  async () => (await import('../features/comparison/view/compare-screen.tsx')).CompareScreen,
);
const LinkedOrderScreen = lazyScreen(
  async () => (await import('../features/orders/view/linked-order-screen.tsx')).LinkedOrderScreen,
);
const OrderDetailsScreen = lazyScreen(
  async () => (await import('../features/orders/view/order-details-screen.tsx')).OrderDetailsScreen,
);
const OrdersScreen = lazyScreen(
  async () => (await import('../features/orders/view/orders-screen.tsx')).OrdersScreen,
);
const PhoneVerificationScreen = lazyScreen(
  async () =>
    (await import('../features/sign-in/view/phone-verification-screen.tsx')).PhoneVerificationScreen,
);
const ProfileScreen = lazyScreen(
  async () => (await import('../features/account/view/profile-screen.tsx')).ProfileScreen,
);
const SessionsScreen = lazyScreen(
  async () => (await import('../features/account/view/sessions-screen.tsx')).SessionsScreen,
);
const LoginScreen = lazyScreen(
  async () => (await import('../features/sign-in/view/login-screen.tsx')).LoginScreen,
);
const MessageCenterScreen = lazyScreen(
  async () => (await import('../features/messages/view/message-center-screen.tsx')).MessageCenterScreen,
);
const PairingScreen = lazyScreen(
  async () => (await import('../features/pairing/view/pairing-screen.tsx')).PairingScreen,
);
const NetworkScreen = lazyScreen(
  async () => (await import('../features/network/view/network-screen.tsx')).NetworkScreen,
);
const PhoneAccountSignIn = lazyScreen(
  async () => (await import('../features/sign-in/view/phone-account-sign-in.tsx')).PhoneAccountSignIn,
);
const ReferenceScreen = lazyScreen(
  async () => (await import('../features/links/view/reference-screen.tsx')).ReferenceScreen,
);
const RequestFormScreen = lazyScreen(
  async () => (await import('../features/requests/view/request-form-screen.tsx')).RequestFormScreen,
);
const RequestHistoryScreen = lazyScreen(
  async () => (await import('../features/requests/view/request-history-screen.tsx')).RequestHistoryScreen,
);
const SettingsScreen = lazyScreen(
  async () => (await import('../features/settings/view/settings-screen.tsx')).SettingsScreen,
);
const StoreLinkScreen = lazyScreen(
  async () => (await import('../features/links/view/store-link-screen.tsx')).StoreLinkScreen,
);
const TransfersScreen = lazyScreen(
  async () => (await import('../features/transfers/view/transfers-screen.tsx')).TransfersScreen,
);
const StoryViewer = lazyScreen(
  async () => (await import('../features/stories/view/story-viewer.tsx')).StoryViewer,
);
export const UpdateScreen = lazyScreen(
  async () => (await import('../features/updates/view/update-screen.tsx')).UpdateScreen,
);
/**
 * Only the content of a sheet is loaded late: the frame around it comes from `sheetRoute`, which
 * is imported together with this module.
 */
const CategoriesSheet = lazyScreen(
  async () => (await import('./store/catalog/categories-sheet.tsx')).CategoriesSheet,
);
const FiltersSheet = lazyScreen(async () => (await import('./store/catalog/filters-sheet.tsx')).FiltersSheet);

/** The links whose way is known by the page that it leads to. */
const namedLinks: readonly StoreLinkKind[] = ['checkout', 'product', 'category'];

/** Every page that can be opened by its description. A name is the page's path on the shop's own site. */
const routes: { readonly [Kind in PageKind]: (page: PageOf<Kind>) => RouteOptions } = {
  product: (page) => {
    const { products, initialIndex = 0 } = page;
    // An empty list or an index outside it gives undefined here. The route then has no name, but
    // it is made all the same.
    const product = products[initialIndex];
    // The screen gets the description as it came. The default index of 0 serves the name alone, so
    // an `initialIndex` that was left out is also missing from the props.
    return { name: product && productPath(product), view: () => <ProductScreen {...page} /> };
  },
  // A name that starts with `#` is not a path. Read as a relative URL it is a fragment alone,
  // which leaves the path of the page beneath as it was.
  gallery: (page) =>
    dialogRoute({
      name: '#gallery',
      fullScreen: true,
      covers: 'phone',
      label: 'تصاویر محصول',
      view: () => <ProductGallery {...page} />,
    }),
  // Spreading `false` adds nothing, so a link of a kind outside `namedLinks` yields options
  // without a `name` key. That list is typed by the whole `StoreLinkKind`, since `includes` on
  // three literals would not accept the other kinds.
  storeLink: (page) => ({
    ...(namedLinks.includes(page.link.kind) && { name: page.link.uri.path }),
    view: () => <StoreLinkScreen {...page} />,
  }),
  categories: ({ onChoose }) =>
    sheetRoute({
      name: '#categories',
      height: 0.8,
      leastHeight: 0.5,
      // Closing goes through the route that the view is given, so `onClose` belongs to this very
      // sheet and not to whatever lies on top of the stack.
      view: (route) => <CategoriesSheet onChoose={onChoose} onClose={() => route.close()} />,
    }),
  filters: ({ onApply }) =>
    sheetRoute({
      name: '#filters',
      view: (route) => <FiltersSheet onApply={onApply} onClose={() => route.close()} />,
    }),
  stories: (page) =>
    dialogRoute({
      fullScreen: true,
      covers: 'screen',
      label: 'نگاه نزدیک',
      view: (route) => <StoryViewer {...page} onClose={() => route.close()} />,
    }),
  comparison: () => ({ name: '/compare/', view: () => <CompareScreen /> }),
  // A page without a path of its own leaves `name` out.
  rates: () => ({ view: () => <StoreRatesScreen /> }),
  // One screen serves two paths: 'about' is named `/about-us/`, and any other section
  // `/our-contacts/`. The same section picks the first tab, so the name and the tab agree when the
  // page opens.
  businessInfo: ({ section }) => ({
    name: section === 'about' ? '/about-us/' : '/our-contacts/',
    view: () => <BusinessInfoScreen initialTab={section} />,
  }),
  settings: () => ({ name: '/settings/', view: () => <SettingsScreen /> }),
  network: () => ({ view: () => <NetworkScreen /> }),
  pairing: () => ({ view: () => <PairingScreen /> }),
  login: ({ replacing }) => ({ name: loginPath, view: () => <LoginScreen replacing={replacing} /> }),
  phoneVerification: (page) => ({ view: () => <PhoneVerificationScreen {...page} /> }),
  phoneAccountSignIn: (page) => ({ view: () => <PhoneAccountSignIn {...page} /> }),
  accountMerge: () => ({ view: () => <AccountMergeScreen /> }),
  profile: () => ({
    name: '/my-account/edit-account/',
    view: () => <ProfileScreen />,
  }),
  sessions: () => ({ view: () => <SessionsScreen /> }),
  addresses: (page) => ({ name: '/my-account/edit-address/', view: () => <AccountAddresses {...page} /> }),
  addressChoice: ({ addressMap }) => ({
    view: () => <SavedAddressesScreen addressMap={addressMap} selecting />,
  }),
  addressLocation: (page) => ({ view: () => <AddressLocationPicker {...page} /> }),
  reference: (page) => ({ view: () => <ReferenceScreen {...page} /> }),
  orders: () => ({ name: '/my-account/orders/', view: () => <OrdersScreen /> }),
  order: (page) => ({ view: () => <OrderDetailsScreen {...page} /> }),
  linkedOrder: (page) => ({ name: '#order', view: () => <LinkedOrderScreen {...page} /> }),
  checkout: () => ({ name: checkoutPath, view: () => <CheckoutScreen /> }),
  // The order must be in the description when the route is made: its id goes into the name at
  // once, while the view is drawn later.
  payment: (page) => ({ name: paymentName(page.order.id), view: () => <PaymentScreen {...page} /> }),
  notifications: (page) => ({ view: () => <AccountNotificationsScreen {...page} /> }),
  messages: () => ({ name: PwaRoute.supportPath, view: () => <MessageCenterScreen /> }),
  // Whatever is not 'pcb' gets the import path. A third form would fall there too, without a
  // complaint from the compiler.
  requestForm: ({ form }) => ({
    name: form === 'pcb' ? PwaRoute.pcbPath : PwaRoute.importPath,
    view: () => <RequestFormScreen form={form} />,
  }),
  requestHistory: () => ({ view: () => <RequestHistoryScreen /> }),
  transfers: () => ({ view: () => <TransfersScreen /> }),
  update: (page) => ({ name: '#update', view: () => <UpdateScreen {...page} /> }),
};

/**
 * There is no fallback for an unknown kind: `routes` is mapped over every `PageKind`, so a kind
 * without an entry does not compile. A kind that slipped past the types would fail here, with a
 * call on undefined.
 */
export const routeOfPage: RouteOfPage = (page) =>
  // Each description goes to the entry of its own kind, which the compiler can't follow through a union.
  (routes[page.kind] as (page: PageOf<PageKind>) => RouteOptions)(page);
