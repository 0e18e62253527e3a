/*
 * Chooses what stands below the heading from the body of the CatalogView: the search placeholder,
 * a note that nothing was found, a failure, or the product section. The last view that was not a
 * search is kept in a ref, so that its products can stay mounted while the next search runs. The
 * two notes read their details from the hub and offer the step that can help.
 */
import { type ReactNode, useRef } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import type { CatalogReturn } from '../catalog-return.ts';
import { ProductSection } from '../product-list/product-section.tsx';
import { useStore } from '../store-context.tsx';
import styles from './catalog-results.module.css';
import type { CatalogView } from './catalog-view.ts';

/** The products, or what there is to say in their place. */
export function CatalogResults({
  view,
  anchor,
  label,
  searching,
}: {
  view: CatalogView;
  anchor: CatalogReturn;
  label: string;
  /** Stands there while a search is under way. */
  searching?: ReactNode;
}) {
  const hub = useAppState();
  const { body } = view;
  // Behind a search under way the old products keep their nodes, which the results then take over.
  const listed = useRef(view);
  // Written during rendering, so the lines below already see the new view. If 'products' is
  // followed by 'searching', the ref still holds the former and the list stays; if 'empty' came
  // before, there is no list to keep.
  if (body !== 'searching') listed.current = view;
  const { products, loading, spotlight } = listed.current;
  // Both the placeholder and the old list can be rendered at once, the list then with the class
  // for standing behind. The button for more follows the current view, which offers nothing during
  // a search.
  return (
    <>
      {body === 'searching' && searching}
      {body === 'empty' && <NothingFound />}
      {body === 'failed' && <ListingFailed />}
      {listed.current.body === 'products' && (
        <div className={body === 'searching' ? styles.behind : undefined}>
          <ProductSection
            products={products}
            anchor={anchor}
            loading={loading}
            spotlight={spotlight}
            label={label}
          />
          <div className={styles.footer}>
            {view.offersMore && (
              <Button variant="text" onClick={() => void hub.loadMore()}>
                محصولات بیشتر
              </Button>
            )}
          </div>
        </div>
      )}
    </>
  );
}

function NothingFound() {
  const hub = useAppState();
  // An empty list need not be final: when the query requires photos and the hub has more, the next
  // page may still hold a match. The button also needs a page that was already loaded; without it
  // only the text is shown.
  const { isIncomplete, mayHaveMore, hasPages } = useHub((hub) => ({
    isIncomplete: hub.partialPhotoCoverage,
    mayHaveMore: hub.query.requiresBrowsePhoto && hub.hasMore,
    hasPages: hub.loadedPages > 0,
  }));
  return (
    <div className={styles.rest}>
      <ZvEmpty
        icon="search_off"
        title={isIncomplete ? 'بررسی عکس‌ها هنوز کامل نشده است' : 'محصولی پیدا نشد'}
        message={mayHaveMore ? 'برای بررسی عکس‌ها، صفحهٔ بعد را ببینید.' : 'جستجو یا فیلترها را تغییر بده.'}
        {...(mayHaveMore &&
          hasPages && { actionLabel: 'محصولات بیشتر', onAction: () => void hub.loadMore() })}
      />
    </div>
  );
}

function ListingFailed() {
  const store = useStore();
  // An unavailable filter is cured by changing the filters, other failures by trying the
  // connection again. A retry under way changes only the label of the button, not what it does.
  const { message, filterUnavailable, retrying } = useHub((hub) => ({
    message: hub.catalogMessage ?? '',
    filterUnavailable: hub.filterUnavailable,
    retrying: hub.connectionRetrying,
  }));
  return (
    <div className={styles.rest}>
      {filterUnavailable ? (
        <ZvEmpty
          icon="filter_list_off"
          title="فیلتر در دسترس نیست"
          message={message}
          actionLabel="تغییر فیلترها"
          onAction={() => store.openFilters()}
        />
      ) : (
        <ZvEmpty
          icon="cloud_off"
          title="کمی بعد دوباره امتحان کن"
          message={message}
          actionLabel={retrying ? 'در حال بررسی اتصال…' : 'تلاش دوباره'}
          onAction={() => void store.retryConnection()}
        />
      )}
    </div>
  );
}
