import type { Category } from '../../../domain/category.ts';

/** The categories of the first level, the one with the most products first. */
export function topCategories(categories: readonly Category[]): readonly Category[] {
  return categories.filter(({ parent }) => parent === 0).toSorted((a, b) => b.count - a.count);
}
