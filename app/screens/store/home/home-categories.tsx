/*
 * Shows the top categories as a rail of cards under a title whose action opens the full list. It
 * draws nothing while there are none.
 */
import { useMemo } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import { ZvSectionTitle } from '../../../design/layout.tsx';
import { Shelf } from '../../../toolkit/lists/shelf.tsx';
import { topCategories } from '../catalog/top-categories.ts';
import { useStore } from '../store-context.tsx';
import { CategoryCard } from './category-card.tsx';
import styles from './home-categories.module.css';

/**
 * Serves as both the visible heading and the label of the shelf, so the two stay alike.
 */
const title = 'دسته‌بندی محصولات';

export function HomeCategories() {
  const store = useStore();
  const all = useHub((hub) => hub.categories);
  // Worked out again only when the hub gives another list, not at each render.
  const categories = useMemo(() => topCategories(all), [all]);
  if (categories.length === 0) return null;
  return (
    <section>
      <div className={styles.title}>
        <ZvSectionTitle title={title} actionLabel="همه دسته‌ها" onAction={() => store.openCategories()} />
      </div>
      <Shelf label={title} className={styles.shelf}>
        {categories.map((category) => (
          <CategoryCard key={category.id} category={category} />
        ))}
      </Shelf>
    </section>
  );
}
