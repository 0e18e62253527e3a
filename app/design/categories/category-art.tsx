import type { Category } from '../../domain/category.ts';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import styles from './category-art.module.css';

// It knows where a hundred pictures lie: the words on the first screen need not wait for that.
const CategoryPicture = lazyScreen(async () => (await import('./category-picture.tsx')).CategoryPicture);

/** The picture of a category, `size` points wide and high. */
export function ZvCategoryArt({ category, size }: { category: Category; size: number }) {
  return (
    <div
      aria-hidden="true"
      className={styles.box}
      style={{ inlineSize: size, blockSize: size, borderRadius: size * 0.31 }}
    >
      <CategoryPicture category={category} size={size} />
    </div>
  );
}
