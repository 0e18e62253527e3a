/*
 * Gives the Persian label of a sort, in which the order matters for `price` alone.
 */
import type { CatalogOrder, CatalogSort } from '../../../domain/catalog-query.ts';

/** A sort as the shopper reads it. */
export function sortLabel(orderBy: CatalogSort, order: CatalogOrder): string {
  switch (orderBy) {
    case 'explore':
      return 'پیشنهادی';
    case 'relevance':
      return 'مرتبط‌ترین';
    case 'price':
      return order === 'asc' ? 'ارزان‌تر' : 'گران‌تر';
    case 'popularity':
      return 'محبوب‌تر';
    case 'title':
      return 'نام محصول';
    // Takes `date`, but `auto` as well, so `auto` has to be resolved before the call, as the
    // filter draft does with `defaultSort`.
    default:
      return 'تازه‌ترین';
  }
}
