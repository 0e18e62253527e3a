let waiting: Set<() => void> | undefined;

/** Defers background work: until the returned function is called, views build nothing that nobody sees yet. */
export function holdSpareWork(): () => void {
  const held = new Set<() => void>();
  waiting = held;
  return () => {
    if (waiting === held) waiting = undefined;
    for (const action of held) action();
    held.clear();
  };
}

/** Defers `action` while background work is held, unless it is called off. False when there is time now. */
export function putOff(action: () => void): boolean {
  waiting?.add(action);
  return waiting !== undefined;
}

export function callOff(action: () => void): void {
  waiting?.delete(action);
}
