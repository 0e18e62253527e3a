/** What follows the newest items in a list of before. None when the two do not fit together without a gap. */
export function olderThan<T>(
  newest: readonly T[],
  known: readonly T[],
  keyOf: (item: T) => unknown,
): readonly T[] | undefined {
  const keys = new Set(newest.map(keyOf));
  const end = known.findLastIndex((item) => keys.has(keyOf(item))) + 1;
  const isWhole = known.slice(0, end).every((item) => keys.has(keyOf(item)));
  return end > 0 && isWhole ? known.slice(end) : undefined;
}
