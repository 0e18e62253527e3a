/*
 * Shows the hub's saved products in a scroller, or an empty state whose button leads to the
 * products. The scroll position and the return anchor belong to the store and not to this
 * component, so they are not dropped when the tab is unmounted.
 */
import { LazyScroller } from '../../toolkit/lazy-scroller.tsx';
import { StoreCollectionEmpty, StoreCollectionHeader } from '../store-collection.tsx';
import styles from './catalog-tab.module.css';
import { HeaderMenu } from './header-menu.tsx';
import { ProductSection } from './product-section.tsx';
import { useHub, useStore } from './store-context.tsx';

/** The products that the shopper has saved. */
export function FavoritesTab() {
  const store = useStore();
  const products = useHub((hub) => hub.savedProducts);
  // The header's menu and the list hang on the same length: with 0 products there is neither, and
  // the first one brings both.
  return (
    <div className={styles['tab']}>
      <StoreCollectionHeader title="علاقه‌های من" actions={products.length > 0 && <HeaderMenu />} />
      {products.length === 0 ? (
        <StoreCollectionEmpty
          icon="favorite"
          title="فهرست علاقه‌ها خالی است"
          message="قلب کنار محصول را بزنید تا در حساب شما ذخیره شود."
          actionLabel="دیدن محصولات"
          onAction={() => store.browse()}
        />
      ) : (
        <LazyScroller position={store.favoritesList} className={styles['list'] ?? ''}>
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
