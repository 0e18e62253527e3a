import type { Ref } from 'react';
import { IconButton } from './icon-button.tsx';
import { TextField } from './text-field.tsx';

export interface SearchFieldProps {
  readonly value: string;
  readonly onChange: (text: string) => void;
  /** What is searched; also the field's name. */
  readonly hint: string;
  /** The cross was touched; without it the text just becomes empty. */
  readonly onClear?: () => void;
  readonly onSubmit?: () => void;
  readonly autoFocus?: boolean;
  readonly ref?: Ref<HTMLInputElement>;
}

export function SearchField({ hint, onClear, ...field }: SearchFieldProps) {
  const clear = onClear ?? (() => field.onChange(''));
  return (
    <TextField
      {...field}
      type="search"
      enterKeyHint="search"
      aria-label={hint}
      placeholder={hint}
      prefix="search"
      suffix={field.value !== '' && <IconButton icon="close" label="پاک کردن جستجو" onClick={clear} />}
    />
  );
}
