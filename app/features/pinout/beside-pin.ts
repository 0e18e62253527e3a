const ways: Readonly<Record<string, readonly [rows: number, columns: number]>> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

/** The place to which an arrow key leads from a pin of the displayed grid, past the places without a pin. */
export function besidePin(
  grid: readonly (readonly { readonly state: string }[])[],
  at: number,
  key: string,
): number | undefined {
  const columns = grid[0]?.length ?? 0;
  const [down, along] = ways[key] ?? [0, 0];
  if (columns === 0 || (down === 0 && along === 0)) return undefined;
  let [row, column] = [Math.floor(at / columns), at % columns];
  do {
    row += down;
    column += along;
  } while (grid[row]?.[column]?.state === 'missing');
  return grid[row]?.[column] && row * columns + column;
}
