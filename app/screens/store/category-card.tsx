import type { Category } from '../../domain/category.ts';
import { Chip } from '../../toolkit/controls/chip.tsx';
import { useStore } from './store-context.tsx';

/** One category of the home tab's rail. */
export function CategoryCard({ category }: { category: Category }) {
  const store = useStore();
  return <Chip onPress={() => store.browse({ category })}>{category.name}</Chip>;
}
