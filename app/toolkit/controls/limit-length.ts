import type { TextFormatter } from './text-formatter.ts';

/** Limits the length in code points: the browser's own limit counts an emoji twice. */
export function limitLength(longest: number): TextFormatter {
  return (edit) => {
    const surplus = [...edit.text].length - longest;
    if (edit.isComposing || surplus <= 0) return edit;
    const before = [...edit.text.slice(0, edit.start)];
    const kept = before.slice(0, Math.max(0, before.length - surplus)).join('');
    const text = [...kept, ...edit.text.slice(edit.start)].slice(0, longest).join('');
    return { ...edit, text, start: kept.length, end: kept.length };
  };
}
