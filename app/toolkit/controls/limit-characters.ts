import type { TextFormatter } from './text-formatter.ts';

/** Takes back what no longer fits, by code points: a field's own limit counts an emoji twice. */
export function limitCharacters(most: number): TextFormatter {
  return (edit) => {
    const surplus = [...edit.text].length - most;
    if (edit.isComposing || surplus <= 0) return edit;
    const before = [...edit.text.slice(0, edit.start)];
    const kept = before.slice(0, Math.max(0, before.length - surplus)).join('');
    const text = [...kept, ...edit.text.slice(edit.start)].slice(0, most).join('');
    return { ...edit, text, start: kept.length, end: kept.length };
  };
}
