import { useMemo } from 'react';
import { Chip } from '../../toolkit/controls/chip.tsx';
import { CategoryRail } from './category-rail.tsx';
import { useHub, useStore } from './store-context.tsx';
import { topCategories } from './top-categories.ts';

/** Narrows the products to a category; a search goes through all of them. */
export function ProductsRail() {
  const store = useStore();
  const { all, chosen, isSearching } = useHub(({ categories, query }) => ({
    all: categories,
    chosen: query.category,
    isSearching: query.search !== '',
  }));
  const categories = useMemo(() => topCategories(all), [all]);
  if (categories.length === 0 || isSearching) return null;
  return (
    <CategoryRail label="دسته‌بندی محصولات">
      {categories.map((category) => (
        <Chip
          key={category.id}
          selected={category.id === chosen}
          {...(category.id === chosen && { icon: 'check' })}
          onPress={() => store.browse({ category })}
        >
          {category.name}
        </Chip>
      ))}
    </CategoryRail>
  );
}
