import { type ComponentProps, type CSSProperties, useId } from 'react';
import { persianDigits } from '../../base/digits.ts';
import { describe, FieldFrame, type FieldTexts, inputClass } from './field-frame.tsx';
import { formatEdit } from './format-edit.ts';
import { limitLength } from './limit-length.ts';
import type { TextFormatter } from './text-formatter.ts';

interface TextProps extends FieldTexts {
  readonly value: string;
  readonly onChange: (text: string) => void;
  /** Change each edit before it is shown, one after the other. */
  readonly formatters?: readonly TextFormatter[];
  /** How many characters fit; without it, or below 1, all do. */
  readonly maxLength?: number | undefined;
  /** Shows how much of `maxLength` is used. */
  readonly counter?: boolean;
}

export interface TextFieldProps
  extends TextProps,
    Omit<ComponentProps<'input'>, keyof TextProps | 'id' | 'onKeyDown' | 'onSubmit'> {
  /** The keyboard's own button, or Enter. */
  readonly onSubmit?: () => void;
}

/** One line of text. Codes, addresses and phone numbers take `dir="ltr"`. */
export function TextField({ onSubmit, ...props }: TextFieldProps) {
  const id = useId();
  const { frame, text, rest } = split(props);
  return (
    <FieldFrame {...frame} id={id} filled={isFilled(frame, text)} count={countOf(text)}>
      <input
        {...rest}
        {...spelling(rest.spellCheck)}
        {...describe(id, frame)}
        {...editing(text)}
        className={inputClass}
        disabled={frame.disabled}
        onKeyDown={(event) => {
          if (!onSubmit || event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          // The key would go on to press the button that has the focus by then.
          event.preventDefault();
          onSubmit();
        }}
      />
    </FieldFrame>
  );
}

export type TextAreaProps = TextProps & Omit<ComponentProps<'textarea'>, keyof TextProps | 'id'>;

/** A longer text: `rows` lines high at first, then as high as its content. */
export function TextArea(props: TextAreaProps) {
  const id = useId();
  const { frame, text, rest } = split(props);
  return (
    <FieldFrame {...frame} id={id} filled={isFilled(frame, text)} count={countOf(text)}>
      <textarea
        {...rest}
        {...spelling(rest.spellCheck)}
        {...describe(id, frame)}
        {...editing(text)}
        className={inputClass}
        style={{ '--rows': rest.rows ?? 2 } as CSSProperties}
        disabled={frame.disabled}
      />
    </FieldFrame>
  );
}

function split<P extends TextProps>({
  label,
  required,
  labelAbove,
  helper,
  error,
  invalid,
  prefix,
  suffix,
  disabled,
  className,
  value,
  onChange,
  formatters,
  maxLength,
  counter,
  ...rest
}: P) {
  return {
    frame: { label, required, labelAbove, helper, error, invalid, prefix, suffix, disabled, className },
    text: { value, onChange, formatters, maxLength, counter },
    rest,
  };
}

function isFilled({ labelAbove = false }: FieldTexts, { value }: TextProps): boolean {
  return labelAbove || value !== '';
}

function countOf({ value, maxLength, counter }: TextProps): string | undefined {
  return counter ? persianDigits(`${[...value].length}/${maxLength}`) : undefined;
}

/** Preact leaves out an attribute that is `false`, but here only the word keeps the browser from checking. */
function spelling(spellCheck: TextFieldProps['spellCheck']) {
  return spellCheck === false ? ({ spellCheck: 'false' } as const) : {};
}

type TextControl = HTMLInputElement | HTMLTextAreaElement;

function editing({ value, onChange, formatters = [], maxLength = 0 }: TextProps) {
  // Last, since the formatters may make the text shorter: «+98912…» becomes «0912…».
  const rules = maxLength > 0 ? [...formatters, limitLength(maxLength)] : formatters;
  return {
    value,
    onChange: ({ currentTarget, nativeEvent }: { currentTarget: TextControl; nativeEvent: Event }) => {
      const isComposing = nativeEvent instanceof InputEvent && nativeEvent.isComposing;
      onChange(formatEdit(currentTarget, rules, isComposing));
    },
    // The last edit of a composition was still part of it.
    onCompositionEnd: ({ currentTarget }: { currentTarget: TextControl }) => {
      const text = formatEdit(currentTarget, rules, false);
      if (text !== value) onChange(text);
    },
  };
}
