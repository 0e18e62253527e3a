/*
 * Draws a shelf of the top-level categories, each a button that has the store browse it, and marks
 * the one that the query is in. The query comes from the parent and the categories from the hub.
 */
import { memo, useMemo } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import { ZvCategoryArt } from '../../../design/categories/category-art.tsx';
import type { CatalogQuery } from '../../../domain/catalog-query.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { Shelf } from '../../../toolkit/lists/shelf.tsx';
import { useStore } from '../store-context.tsx';
import styles from './category-rail.module.css';
import { topCategories } from './top-categories.ts';

/** Narrows the products to a category; a search goes through all of them. */
export const CategoryRail = memo(function CategoryRail({ query }: { query: CatalogQuery }) {
  const store = useStore();
  const all = useHub((hub) => hub.categories);
  // Sorting makes a new array each time, so it is done again only when the hub's list is another
  // one.
  const categories = useMemo(() => topCategories(all), [all]);
  // Stands after the hooks, which have to run in the same order on every render. A search of
  // spaces alone keeps the rail.
  if (categories.length === 0 || query.search.trim() !== '') return null;
  return (
    <Shelf label="دسته‌بندی محصولات" position={store.categoryRail} className={styles.rail}>
      {categories.map((category) => {
        // When the query is in a subcategory no button is pressed, as the rail holds the first
        // level only.
        const isChosen = category.id === query.category;
        return (
          <Ink
            key={category.id}
            data-key={`explore-category-${category.id}`}
            className={styles.choice}
            aria-pressed={isChosen}
            onClick={() => store.browse({ category })}
          >
            <ZvCategoryArt category={category} size={40} />
            {category.name}
            {isChosen && <Icon name="check" size={18} />}
          </Ink>
        );
      })}
    </Shelf>
  );
});
