/**
 * The longest increasing subsequence, as positions in the list: what can stay where it is when the others are moved.
 */
export function alreadyRising(numbers: readonly number[]): Set<number> {
  const tails: number[] = [];
  const previous = new Map<number, number>();
  for (const [at, number] of numbers.entries()) {
    let length = tails.findIndex((tail) => (numbers[tail] ?? 0) >= number);
    if (length < 0) length = tails.length;
    if (length > 0) previous.set(at, tails[length - 1] ?? 0);
    tails[length] = at;
  }
  const staying = new Set<number>();
  for (let at = tails.at(-1); at !== undefined; at = previous.get(at)) staying.add(at);
  return staying;
}

/**
 * Reorders the children of `parent` by `rankOf` with as few moves as possible, and at most `most` at once. True when
 * all stand where they should.
 */
export function orderNodes(
  parent: Element,
  rankOf: (node: Element) => number,
  most = Number.POSITIVE_INFINITY,
): boolean {
  const nodes = [...parent.children];
  const ranks = nodes.map(rankOf);
  const staying = new Set([...alreadyRising(ranks)].map((at) => nodes[at]));
  if (staying.size === nodes.length) return true;
  const ordered = nodes.map((node, at) => ({ node, rank: ranks[at] ?? 0 })).sort((a, b) => a.rank - b.rank);
  let next: Element | null = null;
  let moved = 0;
  for (const { node } of ordered.reverse()) {
    if (!staying.has(node)) {
      if (moved === most) return false;
      move(parent, node, next);
      moved++;
    }
    next = node;
  }
  return true;
}

/** `moveBefore` keeps focus and running animations; browsers older than it lose the latter. */
function move(parent: Element, node: Element, before: Element | null): void {
  const mover = parent as Element & { moveBefore?: (node: Element, before: Element | null) => void };
  if (mover.moveBefore) {
    mover.moveBefore(node, before);
    return;
  }
  const focused = node.contains(document.activeElement) ? document.activeElement : null;
  parent.insertBefore(node, before);
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
}
