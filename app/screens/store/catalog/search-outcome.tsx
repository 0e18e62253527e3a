import { useRef } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import type { CatalogView } from './catalog-view.ts';
import styles from './search-outcome.module.css';

/** Live region: says how a search, a filter or another order has ended to who does not see the products come. */
export function SearchOutcome({ view: { body, searchMode, products } }: { view: CatalogView }) {
  const { key, count, message, isReading } = useHub((hub) => ({
    key: hub.query.key,
    count: hub.total ?? (hub.hasMore ? undefined : hub.products.length),
    message: hub.catalogMessage,
    isReading: hub.loading,
  }));
  // What the tab shows when it is first opened is no news.
  const first = useRef(key);
  const isAsked = useRef(searchMode);
  isAsked.current ||= searchMode || key !== first.current;
  const found = isAsked.current && !isReading && products.length > 0 && count !== undefined;
  const outcomes = {
    searching: undefined,
    products: found && `${count} محصول پیدا شد`,
    empty: 'محصولی پیدا نشد',
    failed: message,
  };
  return (
    <p className={styles.outcome} role="status">
      {outcomes[body]}
    </p>
  );
}
