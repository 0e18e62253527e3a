/*
 * Shows the saved products, of which several can be ticked and removed at once, or says why there
 * are none. The hub owns the products and loads more of them; the store owns the list's position
 * and the selection, and a bar for the selection shows while something is ticked. Without products
 * the tab waits, offers to sign in or leads to the catalog, depending on the state of the account.
 */
import { useCallback } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { StoreCollectionEmpty, StoreCollectionHeader } from '../../../design/collection.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { requireSignedIn } from '../../../features/sign-in/view/require-signed-in.ts';
import { useRestoring } from '../../../features/sign-in/view/use-restoring.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { HeaderMenu } from '../header-menu.tsx';
import { ProductSection } from '../product-list/product-section.tsx';
import { useSelectionBar } from '../product-list/use-selection-bar.tsx';
import { useStore } from '../store-context.tsx';
import styles from './favorites-tab.module.css';
import { LegacyFavorites } from './legacy-favorites.tsx';

/** Favourites tab: the products that the shopper has saved. */
export function FavoritesTab() {
  const store = useStore();
  const hub = useAppState();
  const products = useHub(({ savedProducts }) => savedProducts);
  const { favoritesList: list, selection } = store;
  // The tab needs only a yes or no; the bar reads the ids itself.
  const isSelecting = useListenable(selection, ({ size }) => size > 0);
  // Goes on by itself after a load that added products, as long as less than 1 remains below. It
  // waits for a frame so that the new products count in the measures of the list. A list too short
  // to scroll has a `maxOffset` of 0 and is not continued from here.
  const loadMore = useCallback(async () => {
    // Read from the hub and not from `products`, which stays as it was at render while this
    // function waits.
    const before = hub.savedProducts.length;
    await hub.loadMoreFavorites();
    // Without this stop, a load that brings nothing would be repeated without end for a shopper
    // who lies at the bottom.
    if (hub.savedProducts.length === before) return;
    // They come one by one: who already lies at the new end can't move the list to ask for the next ones.
    afterFrame(() => list.maxOffset > 0 && list.remaining < 1 && void loadMore());
  }, [hub, list]);
  return (
    <div className={styles.tab}>
      <StoreCollectionHeader title="علاقه‌های من" actions={products.length > 0 && <HeaderMenu />} />
      <LegacyFavorites />
      {products.length === 0 ? (
        <NoFavorites />
      ) : (
        <LazyScroller position={list} className={styles.list ?? ''} onNearEnd={loadMore}>
          <p className={styles.purpose}>محصولات دلخواه برای خرید و مقایسه</p>
          {isSelecting && <SelectedFavorites />}
          <ProductSection
            products={products}
            anchor={store.favoritesReturn}
            margin={20}
            label="علاقه‌های من"
          />
        </LazyScroller>
      )}
    </div>
  );
}

function SelectedFavorites() {
  const hub = useAppState();
  const { selection, favoritesList } = useStore();
  const bar = useSelectionBar(favoritesList, selection);
  const ids = useListenable(selection, (ticked) => ticked.ids);
  const remove = () => {
    // The ids come from the selection, so they are passed on before it is cleared. Clearing brings
    // its size to 0, which takes this bar away.
    hub.removeFavorites(ids);
    selection.clear();
  };
  return (
    <div ref={bar} className={styles.selection}>
      <span className={styles.count} role="status">
        {ids.size} انتخاب
      </span>
      <Button variant="text" onClick={remove}>
        حذف از علاقه‌ها
      </Button>
      <IconButton icon="close" label="پایان انتخاب" onClick={() => selection.clear()} />
    </div>
  );
}

function NoFavorites() {
  const hub = useAppState();
  const store = useStore();
  const restoring = useRestoring();
  const { mayBuy, hasAccount, isArriving } = useHub(({ auth, favoritesArriving }) => ({
    mayBuy: auth.privateContextAllowed,
    hasAccount: auth.hasAccount,
    isArriving: favoritesArriving,
  }));
  // Has to come first: until the account is restored and the favourites have arrived, an empty
  // list does not mean that nothing is saved, and the messages below would be premature.
  if (restoring || isArriving) {
    return (
      <div className={styles.wait}>
        <ZvSpinner size={36} label="در حال دریافت علاقه‌ها" />
      </div>
    );
  }
  // Signing in is offered only where it is allowed and there is no account yet. When `mayBuy` is
  // false, `hasAccount` makes no difference.
  if (mayBuy && !hasAccount) {
    return (
      <StoreCollectionEmpty
        icon="favorite"
        title="علاقه‌ها همراه حساب شما"
        message="وارد حساب شوید تا علاقه‌هایتان در همه دستگاه‌ها در دسترس باشند."
        actionLabel="ورود به حساب"
        onAction={() => void requireSignedIn(store.context, hub)}
      />
    );
  }
  // Two cases are left: an account whose list is empty, and a shop where signing in is not active.
  // Both lead to the products, but only the first explains how to save one.
  return (
    <StoreCollectionEmpty
      icon="favorite"
      title={mayBuy ? 'فهرست علاقه‌ها خالی است' : 'محصولات دلخواهتان را پیدا کنید'}
      message={
        mayBuy
          ? 'قلب کنار محصول را بزنید تا در حساب شما ذخیره شود.'
          : 'فعلاً فروشگاه را مرور کنید؛ ورود و خرید در این محیط هنوز فعال نیست.'
      }
      actionLabel="دیدن محصولات"
      onAction={() => store.browse()}
    />
  );
}
