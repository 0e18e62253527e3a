import { latinDigits } from '../../base/digits.ts';

/** What stands in a text field after an edit, with the caret or selection from `start` to `end`. */
export interface TextEdit {
  readonly text: string;
  readonly start: number;
  readonly end: number;
  /** The keyboard is still putting a word together: changing the text now would lose it. */
  readonly isComposing: boolean;
}

/** An input mask: changes an edit before the field shows it. */
export type TextFormatter = (edit: TextEdit) => TextEdit;

/** Persian and Arabic-Indic digits become Latin ones as they are typed. */
export const latinDigitsInput: TextFormatter = (edit) =>
  edit.isComposing ? edit : { ...edit, text: latinDigits(edit.text) };

/** Keeps the characters that match `allowed`, a pattern for one character. */
export function allowCharacters(allowed: RegExp): TextFormatter {
  const keep = (text: string) => [...text].filter((character) => allowed.test(character)).join('');
  return (edit) =>
    edit.isComposing
      ? edit
      : {
          ...edit,
          text: keep(edit.text),
          start: keep(edit.text.slice(0, edit.start)).length,
          end: keep(edit.text.slice(0, edit.end)).length,
        };
}
