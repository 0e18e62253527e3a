import { dropFocus } from '../drop-focus.ts';
import { IconButton } from './icon-button.tsx';
import { TextField } from './text-field.tsx';

export interface SearchFieldProps {
  readonly value: string;
  readonly onChange: (text: string) => void;
  /** What is searched; also the field's name. */
  readonly hint: string;
}

/** Search field for results that come as one types: the key that searches only puts the keyboard away. */
export function SearchField({ value, onChange, hint }: SearchFieldProps) {
  return (
    <TextField
      value={value}
      onChange={onChange}
      onSubmit={dropFocus}
      type="search"
      enterKeyHint="search"
      aria-label={hint}
      placeholder={hint}
      prefix="search"
      suffix={value !== '' && <IconButton icon="close" label="پاک کردن جستجو" onClick={() => onChange('')} />}
    />
  );
}
