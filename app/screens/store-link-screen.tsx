import { type ReactNode, useEffect, useState } from 'react';
import type { AppState } from '../app-state/app-state.ts';
import { StateError } from '../base/errors.ts';
import { objectMap } from '../base/json.ts';
import { ZvEmpty } from '../design/empty.tsx';
import { ZvSpinner } from '../design/loading.tsx';
import type { StoreLink } from '../domain/store-link.ts';
import { AppBar } from '../toolkit/controls/app-bar.tsx';
import { afterFrame } from '../toolkit/frames.ts';
import { useRoute } from '../toolkit/page-stack-view.tsx';
import type { StackRoute } from '../toolkit/stack-route.ts';
import { useListenable } from '../toolkit/use-listenable.tsx';
import * as pages from './pages.tsx';
import { type Destination, type LinkPage, StoreLinkOpening } from './store-link/store-link-opening.ts';
import styles from './store-link-screen.module.css';

interface StoreLinkScreenProps {
  readonly state: AppState;
  readonly link: StoreLink;
  /** Where a product page begins: "models" or "gallery". */
  readonly productSection?: string;
  /** Leads to the cart when a checkout link finds it not ready. */
  readonly onOpenCart?: () => void;
}

/** A link into the store on its way: it gives way to the page that the link shows, or says why there is none. */
export function StoreLinkScreen(props: StoreLinkScreenProps) {
  const { route } = useRoute();
  if (!route) throw new StateError('A link needs a page of its own');
  const [opening] = useState(() => new StoreLinkOpening(props.state, props.link, linkPage(route, props)));
  useEffect(() => afterFrame(() => void opening.open()), [opening]);
  const state = useListenable(opening, (shown) => shown.state);
  return (
    <div className={styles['page']}>
      <AppBar title="فروشگاه" />
      {/* What has come of it is read aloud; the bar stays, and keeps the focus. */}
      <div className={styles['centre']} aria-live="polite">
        {state.phase === 'loading' ? (
          <ZvSpinner size={36} label="در حال باز کردن" />
        ) : state.retry ? (
          <ZvEmpty
            icon="link_off"
            title="صفحه باز نشد"
            message={state.message}
            actionLabel="تلاش دوباره"
            onAction={() => void opening.open()}
          />
        ) : (
          <ZvEmpty
            icon="lock"
            title="این بخش هنوز فعال نیست"
            message={state.message}
            actionLabel="دیدن محصولات"
            onAction={() => opening.browse()}
          />
        )}
      </div>
    </div>
  );
}

function linkPage(
  route: StackRoute,
  { state, link, productSection, onOpenCart }: StoreLinkScreenProps,
): LinkPage {
  const { stack, name } = route;
  return {
    get isCurrent() {
      return route.isActive && route.isCurrent;
    },
    close: () => void route.close(),
    replace: (destination) =>
      void stack.replace({
        ...(name !== undefined && { name }),
        view: () => destinationView(state, link, destination, productSection),
      }),
    signIn: async () => {
      await stack.open({ view: () => <pages.LoginScreen auth={state.auth} /> }).closed;
    },
    openCart: onOpenCart,
  };
}

function destinationView(
  state: AppState,
  link: StoreLink,
  destination: Destination,
  productSection: string | undefined,
): ReactNode {
  const { auth } = state;
  const addressMap = objectMap(state.bootstrap['address_map']);
  const locations = state.capability('native_address_locations');
  const savedAddresses = state.capability('native_saved_addresses');
  switch (destination.kind) {
    case 'product':
      return (
        <pages.ProductScreen
          state={state}
          products={[destination.product]}
          initialIndex={0}
          initialSection={productSection}
        />
      );
    case 'checkout':
      return <pages.CheckoutScreen state={state} />;
    case 'orders':
      return <pages.OrdersScreen state={state} />;
    case 'profile':
      return <pages.ProfileScreen {...{ auth, addressMap, locations, savedAddresses }} />;
    case 'addresses':
      return savedAddresses ? (
        <pages.SavedAddressesScreen auth={auth} addressMap={addressMap} picks={false} />
      ) : (
        <pages.AddressesScreen {...{ auth, addressMap, locations }} section={link.section} />
      );
    case 'contact':
    case 'about':
      return <pages.BusinessInfoScreen state={state} section={destination.kind} />;
    case 'settings':
      return <pages.SettingsScreen state={state} />;
    case 'login':
      return <pages.LoginScreen auth={auth} />;
    case 'compare':
      return <pages.CompareScreen state={state} />;
    case 'pcbRequest':
      return <pages.RequestFormScreen auth={auth} kind="pcb" />;
    case 'importRequest':
      return <pages.RequestFormScreen auth={auth} kind="foreign" />;
    case 'support':
      return <pages.MessageCenterScreen state={state} />;
  }
}
