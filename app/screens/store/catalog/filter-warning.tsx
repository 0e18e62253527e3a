import { useHub } from '../../../app-state/hub-scope.tsx';
import type { CatalogView } from './catalog-view.ts';
import styles from './filter-warning.module.css';
import { ListNote } from './list-note.tsx';

/** Says in what the products below are not yet what the filters ask for. */
export function FilterWarning({ view }: { view: CatalogView }) {
  const warning = useHub(({ filterUnavailable, partialPhotoCoverage }) =>
    filterUnavailable
      ? 'به‌روزرسانی فیلترها انجام نشد. نتایج قبلی هنوز نمایش داده می‌شوند.'
      : partialPhotoCoverage && 'بررسی عکس‌ها کامل نشده است. فقط کالاهای دارای عکس تأییدشده را می‌بینید.',
  );
  if (view.typing || view.products.length === 0) return null;
  return <ListNote text={warning} className={styles.warning} />;
}
