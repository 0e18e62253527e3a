/** Each item with a key for drawing it: the shop may name two fields or choices alike. */
export function withDrawnKeys<T>(
  items: readonly T[],
  nameOf: (item: T) => string,
): { readonly drawnKey: string; readonly item: T }[] {
  return items.map((item, index) => ({ drawnKey: `${nameOf(item)} ${index}`, item }));
}
