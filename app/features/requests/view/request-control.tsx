import { memo, useState } from 'react';
import { latinDigits } from '../../../base/digits.ts';
import { type JsonValue, textForm } from '../../../base/json.ts';
import { persianPhoneDisplay, persianPhoneInput } from '../../../design/text/phone-numbers.ts';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import type { RequestField } from '../request-field.ts';
import styles from './request-control.module.css';
import { RequestSelect } from './request-select.tsx';

export interface RequestControlProps {
  readonly field: RequestField;
  readonly value: JsonValue | undefined;
  readonly error: string | undefined;
  readonly enabled: boolean;
  readonly onChange: (key: string, value: string) => void;
}

/** Long forms stay quick: only the field that is written in is drawn anew. */
export const RequestControl = memo(function RequestControl(props: RequestControlProps) {
  const { type } = props.field;
  if (type === 'checkbox') return <TickField {...props} />;
  return type === 'select' ? (
    <RequestSelect {...props} label={labelOf(props.field)} />
  ) : (
    <WrittenField {...props} />
  );
});

function TickField({ field, value, error, enabled, onChange }: RequestControlProps) {
  return (
    <div className={styles.tick}>
      <CheckboxTile
        title={field.label}
        checked={value === 'yes'}
        onChange={(checked) => onChange(field.key, checked ? 'yes' : '')}
        invalid={error !== undefined}
        disabled={!enabled}
      />
      {error !== undefined && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
    </div>
  );
}

/** Keeps what is written as it was written; the draft may hold it in another form. */
function WrittenField({ field, value, error, enabled, onChange }: RequestControlProps) {
  const { key, type, maxLength } = field;
  const isPhone = type === 'phone';
  const [text, setText] = useState(() =>
    isPhone ? persianPhoneDisplay(textForm(value), { groupLandline: false }) : textForm(value),
  );
  const isLeftToRight = ['number', 'email', 'phone'].includes(type) || key === 'part_number' || key === 'url';
  const common = {
    label: labelOf(field),
    value: text,
    onChange: (next: string) => {
      setText(next);
      onChange(key, isPhone ? latinDigits(next) : next);
    },
    error,
    disabled: !enabled,
    formatters: isPhone ? [persianPhoneInput] : [],
    maxLength,
    dir: isLeftToRight ? 'ltr' : 'rtl',
    autoComplete: autofillHint(field),
  };
  if (type === 'textarea') return <TextArea {...common} rows={5} />;
  return <TextField {...common} {...keyboardOf(field)} enterKeyHint="next" />;
}

function labelOf({ label, required }: RequestField): string {
  return required ? `${label} *` : label;
}

function keyboardOf({ type, key }: RequestField) {
  if (type === 'number') return { inputMode: 'decimal' } as const;
  if (type === 'phone') return { inputMode: 'tel' } as const;
  if (type === 'email') return { inputMode: 'email', autoCapitalize: 'off', spellCheck: false } as const;
  return key === 'url' ? ({ inputMode: 'url', autoCapitalize: 'off', spellCheck: false } as const) : {};
}

function autofillHint({ type, key }: RequestField): string | undefined {
  if (type === 'phone') return 'tel';
  if (type === 'email') return 'email';
  return key === 'contact_name' ? 'name' : undefined;
}
