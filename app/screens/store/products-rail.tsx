/*
 * Offers the hub's top categories as chips that browse the store by category; the query passed in
 * decides which chip is selected, so the rail keeps no selection of its own.
 */
import { useMemo } from 'react';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import { Chip } from '../../toolkit/controls/chip.tsx';
import { CategoryRail } from './category-rail.tsx';
import { useHub, useStore } from './store-context.tsx';
import { topCategories } from './top-categories.ts';

/** Narrows the products to a category; a search goes through all of them. */
export function ProductsRail({ query }: { query: CatalogQuery }) {
  const store = useStore();
  const all = useHub((hub) => hub.categories);
  const categories = useMemo(() => topCategories(all), [all]);
  // The hooks stand above this return because React needs them to run in the same order on every
  // render.
  if (categories.length === 0 || query.search !== '') return null;
  return (
    <CategoryRail label="دسته‌بندی محصولات">
      {categories.map((category) => (
        <Chip
          key={category.id}
          selected={category.id === query.category}
          {...(category.id === query.category && { icon: 'check' })}
          onPress={() => store.browse({ category })}
        >
          {category.name}
        </Chip>
      ))}
    </CategoryRail>
  );
}
