/** What a key press tells, whichever library hands it over. */
interface EntryKey {
  readonly key: string;
  readonly currentTarget: HTMLElement;
  preventDefault(): void;
}

/** Keyboard navigation of a list of choices: arrows, Home, End and the first letter of a label; Tab has no place here. */
export function moveThroughEntries(event: EntryKey): void {
  const { key, currentTarget } = event;
  const list = currentTarget.parentElement;
  const entries = [...(list?.querySelectorAll<HTMLElement>('button:not(:disabled)') ?? [])];
  const at = entries.indexOf(currentTarget);
  if (key.length === 1 && key !== ' ') {
    const startsSo = (entry: HTMLElement) =>
      (entry.ariaLabel ?? entry.textContent).trim().toLowerCase().startsWith(key.toLowerCase());
    [...entries.slice(at + 1), ...entries.slice(0, at)].find(startsSo)?.focus();
    return;
  }
  const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1, Tab: at }[key];
  if (next === undefined) return;
  event.preventDefault();
  entries.at(next % entries.length)?.focus();
}
