/*
 * Draws one field of a form and reports what is entered, choosing a tick box, a list or a text box
 * by the field's type. The value comes down from the parent and goes back through onChange as
 * text: 'yes' or '' for a tick, the written words for a text box. A text box also keeps its own
 * text, which is what the shopper sees, so the value from above sets only its start.
 */
import { memo, useState } from 'react';
import { latinDigits } from '../../../base/digits.ts';
import { type JsonValue, textForm } from '../../../base/json.ts';
import { persianPhoneDisplay, persianPhoneInput } from '../../../design/text/phone-numbers.ts';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import { TickField } from '../../../toolkit/controls/tick-field.tsx';
import type { RequestField } from '../request-field.ts';
import styles from './request-control.module.css';
import { RequestSelect } from './request-select.tsx';

export interface RequestControlProps {
  readonly field: RequestField;
  /** The name under which its form finds it: that of its fault. */
  readonly name: string;
  readonly value: JsonValue | undefined;
  readonly error: string | undefined;
  readonly enabled: boolean;
  /**
   * Gets the field's own key, not the name above: for 'items.1.name' it is 'name', so the parent
   * has to know the row. A new function on each drawing would defeat the memo below.
   */
  readonly onChange: (key: string, value: string) => void;
}

/** Long forms stay quick: only the field that is written in is drawn anew. */
export const RequestControl = memo(function RequestControl(props: RequestControlProps) {
  const { field, name, value, error, enabled, onChange } = props;
  const { key, type, label, required } = field;
  return (
    <div data-field={name} className={type === 'checkbox' ? styles.tick : undefined}>
      {type === 'checkbox' ? (
        <TickField
          title={label}
          required={required}
          checked={value === 'yes'}
          onChange={(checked) => onChange(key, checked ? 'yes' : '')}
          error={error}
          disabled={!enabled}
        />
      ) : type === 'select' ? (
        <RequestSelect {...props} />
      ) : (
        <WrittenField {...props} />
      )}
    </div>
  );
});

/** Keeps what is written as it was written; the draft may hold it in another form. */
function WrittenField({ field, value, error, enabled, onChange }: RequestControlProps) {
  const { key, type, maxLength } = field;
  const isPhone = type === 'phone';
  // Read once, when the field appears. A value changed from outside later doesn't show until the
  // field is mounted anew.
  const [text, setText] = useState(() =>
    isPhone ? persianPhoneDisplay(textForm(value), { groupLandline: false }) : textForm(value),
  );
  const isLeftToRight = ['number', 'email', 'phone'].includes(type) || key === 'part_number' || key === 'url';
  const common = {
    label: field.label,
    required: field.required,
    value: text,
    // The text stays as the shopper sees it, while a phone number is reported with Latin digits:
    // ۰۹۱۲ goes on as 0912.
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

function keyboardOf({ type, key }: RequestField) {
  if (type === 'number') return { inputMode: 'decimal' } as const;
  if (type === 'phone') return { inputMode: 'tel' } as const;
  // An address is no prose: automatic capitals and spell checking would get in the way.
  if (type === 'email') return { inputMode: 'email', autoCapitalize: 'off', spellCheck: false } as const;
  return key === 'url' ? ({ inputMode: 'url', autoCapitalize: 'off', spellCheck: false } as const) : {};
}

function autofillHint({ type, key }: RequestField): string | undefined {
  if (type === 'phone') return 'tel';
  if (type === 'email') return 'email';
  return key === 'contact_name' ? 'name' : undefined;
}
