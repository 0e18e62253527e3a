import type { TextFormatter } from './text-formatter.ts';

/**
 * Applies input masks to what now stands in a field and gives the text. The field itself changes only when its text
 * or caret must, so that typing goes on undisturbed.
 */
export function formatEdit(
  field: HTMLInputElement | HTMLTextAreaElement,
  formatters: readonly TextFormatter[],
  isComposing: boolean,
): string {
  const text = field.value;
  // Some kinds of fields, such as those for addresses of e-mail, tell no caret.
  const start = field.selectionStart ?? text.length;
  const end = field.selectionEnd ?? start;
  const edit = formatters.reduce((edit, format) => format(edit), { text, start, end, isComposing });
  if (edit.text !== text) {
    field.value = edit.text;
    if (field.selectionStart !== null) field.setSelectionRange(edit.start, edit.end);
  }
  return edit.text;
}
