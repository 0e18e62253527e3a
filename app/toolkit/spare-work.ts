let waiting: Set<() => void> | undefined;

/** Until the way back is called, views build nothing that nobody sees yet. */
export function holdSpareWork(): () => void {
  const held = new Set<() => void>();
  waiting = held;
  return () => {
    if (waiting === held) waiting = undefined;
    for (const action of held) action();
    held.clear();
  };
}

/** False when there is time now; otherwise `action` is called when there is, unless it is called off. */
export function putOff(action: () => void): boolean {
  waiting?.add(action);
  return waiting !== undefined;
}

export function callOff(action: () => void): void {
  waiting?.delete(action);
}
