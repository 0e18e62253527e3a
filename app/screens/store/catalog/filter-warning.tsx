import { useHub } from '../../../app-state/hub-scope.tsx';
import type { CatalogView } from './catalog-view.ts';
import styles from './filter-warning.module.css';

/** Says in what the products below are not yet what the filters ask for. */
export function FilterWarning({ view }: { view: CatalogView }) {
  const warning = useHub(({ filterUnavailable, partialPhotoCoverage }) =>
    filterUnavailable
      ? 'به‌روزرسانی فیلترها انجام نشد. نتایج قبلی هنوز نمایش داده می‌شوند.'
      : partialPhotoCoverage && 'بررسی عکس‌ها کامل نشده است. فقط کالاهای دارای عکس تأییدشده را می‌بینید.',
  );
  if (view.typing || view.products.length === 0 || !warning) return null;
  return <p className={styles.warning}>{warning}</p>;
}
