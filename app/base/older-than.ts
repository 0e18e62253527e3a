/**
 * What follows the newest items in a list of before, from where some may have come to the front. None when the two do
 * not fit together without a gap.
 */
export function olderThan<T>(
  newest: readonly T[],
  known: readonly T[],
  keyOf: (item: T) => unknown,
): readonly T[] | undefined {
  const keys = new Set(newest.map(keyOf));
  const isNewest = (item: T) => keys.has(keyOf(item));
  const end = known.findIndex((item) => !isNewest(item));
  const first = end < 0 ? known : known.slice(0, end);
  const rest = known.slice(first.length);
  const last = newest.at(-1);
  const isWhole = !rest.some(isNewest) || first.some((item) => last && keyOf(item) === keyOf(last));
  return first.length > 0 && isWhole ? rest.filter((item) => !isNewest(item)) : undefined;
}
