/*
 * Builds a StoreLinkOpening for the link, starts it after a frame and draws the state it reports:
 * a spinner, a failure that can be tried again, or a message with a way to the products. The
 * opening acts on this page and its neighbours through the object that `linkPage` makes, and the
 * screen redraws as the opening notifies its listeners.
 */
import { useEffect } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import type { Pages } from '../../../app-state/pages.ts';
import { showTab } from '../../../app-state/show-tab.ts';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { StateError } from '../../../base/errors.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import type { StoreLink } from '../../../domain/store-link.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { type LinkPage, StoreLinkOpening } from './store-link-opening.ts';
import styles from './store-link-screen.module.css';

interface StoreLinkScreenProps {
  readonly link: StoreLink;
  /** Where a product page begins: "models" or "gallery". */
  readonly productSection?: string;
  /** Leads to the cart when a checkout link finds it not ready. */
  readonly onOpenCart?: () => void;
}

/**
 * Stands for a deep link while it is being resolved. The page that it leads to takes its place, or this one says why
 * there is none.
 */
export function StoreLinkScreen(props: StoreLinkScreenProps) {
  const { route, isCurrent } = useRoute();
  // Closing the page and asking whether it is in front both go through the route, so `linkPage`
  // can't do without one.
  if (!route) throw new StateError('A link needs a page of its own');
  const hub = useAppState();
  const pages = usePages();
  const stack = usePageStack();
  const opening = usePageData(
    () =>
      new StoreLinkOpening(
        hub,
        props.link,
        linkPage(route, pages, (tab) => showTab(hub, stack, tab), props),
      ),
    (opening) => afterFrame(() => void opening.open()),
    [],
  );
  // Runs after the first render too if the page is already current, so a call of `uncovered` does
  // not prove that another page lay on top.
  useEffect(() => {
    if (isCurrent) opening.uncovered();
  }, [opening, isCurrent]);
  const state = useListenable(opening, (shown) => shown.state);
  return (
    <div className={styles.page}>
      <AppBar title="فروشگاه" />
      {/* What has come of it is read aloud; the bar stays, and keeps the focus. */}
      <div className={styles.centre} aria-live="polite">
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
  pages: Pages,
  showTab: LinkPage['showTab'],
  { link, productSection, onOpenCart }: StoreLinkScreenProps,
): LinkPage {
  return {
    // A getter, because the answer changes while the link is being resolved; a plain property
    // would keep the one from the moment of building.
    get isCurrent() {
      return route.isActive && route.isCurrent;
    },
    close: () => void route.close(),
    // With `productSection` "gallery", a product page gets "gallery" as its `initialSection`, in
    // place of any it had. A productCode link is the exception: its page goes through unchanged,
    // as does any page that is not a product.
    replace: (page) =>
      pages.replace(
        page.kind === 'product' && link.kind !== 'productCode'
          ? { ...page, initialSection: productSection }
          : page,
      ),
    showTab,
    signIn: () => pages.open({ kind: 'login' }).closed,
    openCart: onOpenCart,
  };
}
