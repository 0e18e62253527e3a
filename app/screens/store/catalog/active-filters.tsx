/*
 * Turns the parts of the current query that differ from a plain listing into chips, and asks the
 * hub for a changed query when one is removed. Each handler starts from the query passed in and
 * replaces a single part, so the other choices stay.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { CatalogFeature } from '../../../domain/catalog-feature.ts';
import type { CatalogQuery } from '../../../domain/catalog-query.ts';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import styles from './active-filters.module.css';
import { sortLabel } from './sort-label.ts';

/** Chips of what narrows or sorts the listing; each can be removed. */
export function ActiveFilters({ query }: { query: CatalogQuery }) {
  const hub = useAppState();
  const { filters, inStock, hasCustomSort, orderBy, order } = query;
  if (!inStock && !hasCustomSort && !filters.active) return null;
  // The label is also the React key, so two features must not share one.
  const removable = (label: string, onRemove: () => void) => (
    <Chip key={label} removeLabel={`حذف ${label}`} onRemove={onRemove}>
      {label}
    </Chip>
  );
  // The order of CatalogFeature.values decides the order of the feature chips, not the order in
  // which they were chosen. Removing the price clears both of its ends at once, and removing the
  // sort goes back to 'auto' and 'desc'.
  return (
    <div className={styles.filters}>
      {inStock && removable('فقط موجودها', () => void hub.refresh(query.copyWith({ inStock: false })))}
      {CatalogFeature.values
        .filter((feature) => filters.features.has(feature))
        .map((feature) =>
          removable(
            feature.label,
            () => void hub.applyCatalogFilters(query.copyWith({ filters: filters.toggle(feature) })),
          ),
        )}
      {filters.hasPriceRange &&
        removable(
          filters.priceLabel,
          () => void hub.refresh(query.copyWith({ filters: filters.prices(undefined, undefined) })),
        )}
      {hasCustomSort &&
        removable(
          sortLabel(orderBy, order),
          () => void hub.refresh(query.copyWith({ orderBy: 'auto', order: 'desc' })),
        )}
    </div>
  );
}
