/*
 * Lays out a catalog tab: header, pull to refresh, and a lazy scroller that holds the search
 * field, a note and the caller's content. One ListPosition is handed to the pull gesture, the
 * scroller and the selection bar, so all three refer to the same list. The caller supplies the
 * view and the reading of data; the tab itself only watches the hub and the selection.
 */
import type { ReactNode } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import type { StoreTab } from '../../../app-state/store-tab.ts';
import { LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import type { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { PullToRefresh } from '../../../toolkit/lists/pull-to-refresh.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useStore } from '../store-context.tsx';
import styles from './catalog-tab.module.css';
import type { CatalogView } from './catalog-view.ts';
import { ListNote } from './list-note.tsx';

/**
 * The code of the bar is imported on its own, apart from that of the tab.
 */
const SelectionBar = lazyScreen(async () => (await import('../product-list/selection-bar.tsx')).SelectionBar);

/** What the home tab and the products tab share: a search field above a list that a pull reads anew. */
export function CatalogTab({
  tab,
  view,
  header,
  search,
  position,
  onRefresh,
  onNearEnd,
  children,
}: {
  tab: StoreTab;
  view: CatalogView;
  header: ReactNode;
  search: ReactNode;
  position: ListPosition;
  onRefresh: () => Promise<void>;
  onNearEnd?: () => void;
  children: ReactNode;
}) {
  // The selection belongs to the store and not to one tab, so the bar also asks whether this tab
  // is the current one.
  const isHere = useHub((hub) => hub.tab === tab);
  const isLocal = useHub((hub) => hub.localResults);
  const isSelecting = useListenable(useStore().selection, ({ size }) => size > 0);
  // The note about stored results is left out for the shop's own choice and while a search is
  // being typed. Otherwise it stays mounted and gets false as its text when the results are not
  // local. A missing onNearEnd is not passed on at all.
  return (
    <div className={styles.tab}>
      {header}
      <PullToRefresh position={position} onRefresh={onRefresh} className={styles.middle ?? ''}>
        <LazyScroller position={position} className={styles.list ?? ''} {...(onNearEnd && { onNearEnd })}>
          <div className={styles.search}>{search}</div>
          {!view.featured && !view.typing && (
            <ListNote
              text={isLocal && 'نتایج ذخیره‌شده؛ ترتیب نمایش با جستجوی آنلاین متفاوت است.'}
              className={styles.note}
            />
          )}
          {children}
        </LazyScroller>
      </PullToRefresh>
      {isHere && isSelecting && <SelectionBar products={view.products} list={position} />}
    </div>
  );
}
