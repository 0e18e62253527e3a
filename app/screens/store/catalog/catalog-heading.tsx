/*
 * Draws the title above a product list, with the number of results and the buttons for filters and
 * layout. Title and number follow the CatalogView, while the grid setting and the total come
 * straight from the hub.
 */
import type { ReactNode } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useStore } from '../store-context.tsx';
import styles from './catalog-heading.module.css';
import type { CatalogView } from './catalog-view.ts';

/** Says what the products below are, and how they are chosen and shown. */
export function CatalogHeading({
  home = false,
  view,
  children,
}: {
  home?: boolean;
  view: CatalogView;
  children?: ReactNode;
}) {
  const hub = useAppState();
  const store = useStore();
  // With photos only partly checked, or a filter that is unavailable, the total is withheld
  // instead of showing a number that may not fit the list.
  const { grid, total } = useHub((hub) => ({
    grid: hub.grid,
    total: hub.partialPhotoCoverage || hub.filterUnavailable ? undefined : hub.total,
  }));
  const title = home ? 'پیشنهادهای فروشگاه' : view.searchMode ? 'نتایج جستجو' : 'همه محصولات';
  // While another search is typed or under way, the hub's total may still belong to the old one. A
  // total of 0 passes this test and is shown as 0.
  const showsTotal = !home && !view.typing && view.body !== 'searching' && total !== undefined;
  // The key is 1 in a search and 0 outside it, so React builds the heading and its children anew
  // at each change between the two.
  return (
    // A search begins and ends with another heading, in another place.
    <div key={+view.searchMode} className={styles.heading}>
      <div className={styles.row}>
        <div className={styles.words}>
          <h2 className={styles.title}>{title}</h2>
          {!home && <span className={styles.total}>{showsTotal && total}</span>}
        </div>
        <div className={styles.controls}>
          {!home && <IconButton icon="tune" label="فیلتر و مرتب‌سازی" onClick={() => store.openFilters()} />}
          <IconButton
            icon={grid ? 'view_agenda' : 'grid_view'}
            label={grid ? 'نمای ردیفی' : 'نمای شبکه‌ای'}
            data-repeats
            onClick={() => hub.toggleGrid()}
          />
        </div>
      </div>
      {children}
    </div>
  );
}
