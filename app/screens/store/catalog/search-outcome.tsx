import { useHub } from '../../../app-state/hub-scope.tsx';
import type { CatalogView } from './catalog-view.ts';
import styles from './search-outcome.module.css';

/** Says aloud how a search has ended, for who does not see the products come. */
export function SearchOutcome({ view: { body, searchMode, products } }: { view: CatalogView }) {
  const { total, message } = useHub((hub) => ({ total: hub.total, message: hub.catalogMessage }));
  const outcomes = {
    searching: undefined,
    products: searchMode && products.length > 0 && `${total ?? products.length} محصول پیدا شد`,
    empty: 'محصولی پیدا نشد',
    failed: message,
  };
  return (
    <p className={styles.outcome} role="status">
      {outcomes[body]}
    </p>
  );
}
