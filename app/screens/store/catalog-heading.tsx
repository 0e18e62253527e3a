import { Button } from '../../toolkit/controls/button.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import { ActiveFilters } from './active-filters.tsx';
import styles from './catalog-heading.module.css';
import type { CatalogView } from './catalog-view.ts';
import { useHub, useStore } from './store-context.tsx';

/** Says what the products below are, and how they are chosen and shown. */
export function CatalogHeading({ home = false, view }: { home?: boolean; view: CatalogView }) {
  const store = useStore();
  const { grid, total, warning } = useHub((hub) => ({
    grid: hub.grid,
    total: hub.partialPhotoCoverage || hub.filterUnavailable ? undefined : hub.total,
    warning: hub.filterUnavailable
      ? 'به‌روزرسانی فیلترها انجام نشد. نتایج قبلی هنوز نمایش داده می‌شوند.'
      : hub.partialPhotoCoverage
        ? 'بررسی عکس‌ها کامل نشده است. فقط کالاهای دارای عکس تأییدشده را می‌بینید.'
        : undefined,
  }));
  const title = home ? 'پیشنهادهای فروشگاه' : view.searchMode ? 'نتایج جستجو' : 'همه محصولات';
  const showsTotal = !home && !view.typing && view.body !== 'searching' && total !== undefined;
  return (
    <div className={styles['heading']}>
      <div className={styles['row']}>
        <h2 className={styles['title']}>{title}</h2>
        {showsTotal && <span className={styles['total']}>{total}</span>}
        <div className={styles['controls']}>
          {!home && (
            <Button variant="text" icon="tune" onClick={() => store.openFilters()}>
              فیلتر و مرتب‌سازی
            </Button>
          )}
          <IconButton
            icon={grid ? 'view_agenda' : 'grid_view'}
            label={grid ? 'نمای ردیفی' : 'نمای شبکه‌ای'}
            onClick={() => store.hub.toggleGrid()}
          />
        </div>
      </div>
      {!home && <ActiveFilters />}
      {!home && !view.typing && view.products.length > 0 && warning && (
        <p className={styles['warning']}>{warning}</p>
      )}
    </div>
  );
}
