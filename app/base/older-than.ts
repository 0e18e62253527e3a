/**
 * Joins pages of a list: the items of `known` that follow the `newest` ones, some of which may be new at the front.
 * Nothing when there may be a gap between the two.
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
