import { useState } from 'react';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { latinDigits } from '../../../base/digits.ts';
import { persianPhoneDisplay, persianPhoneInput } from '../../../design/text/phone-numbers.ts';
import { useFieldFault } from '../../../toolkit/controls/form.tsx';
import { Select } from '../../../toolkit/controls/select.tsx';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import { latinDigitsInput } from '../../../toolkit/controls/text-formatter.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { AddressField } from '../address-field.ts';
import styles from './address-form-field.module.css';

export interface AddressFormFieldProps {
  readonly field: AddressField;
  readonly enabled: boolean;
  /** Puts a star after the name of a field that must be filled in. */
  readonly markRequired: boolean;
  readonly onChanged: (text: string) => void;
  /** Holds the text in place of the field itself, so that others can change it. */
  readonly controller?: ValueNotifier<string>;
}

/**
 * Text input of an address field, or a select where the shop names the values. It is uncontrolled and keeps what it
 * holds until its `key` changes: give it the field's `identity`.
 */
export function AddressFormField(props: AddressFormFieldProps) {
  const Control = props.field.options.length > 0 ? OptionField : FreeField;
  return <Control {...props} />;
}

function OptionField({ field, enabled, markRequired, onChanged }: AddressFormFieldProps) {
  const [chosen, setChosen] = useState(field.value);
  const isKnown = field.options.some(({ value }) => value === chosen);
  const fault = useFieldFault(() => field.validate(isKnown ? chosen : ''));
  return (
    <Select
      label={field.label}
      required={field.isRequired && markRequired}
      items={field.options.map(({ value, label }) => ({
        value,
        label,
        content: <span className={styles.option}>{label}</span>,
      }))}
      value={chosen}
      onChange={(value) => {
        setChosen(value);
        onChanged(value);
      }}
      error={fault}
      disabled={!enabled}
    />
  );
}

function FreeField({ field, enabled, markRequired, onChanged, controller }: AddressFormFieldProps) {
  const [own] = useState(() => new ValueNotifier(firstText(field)));
  const holder = controller ?? own;
  const text = useListenable(holder, ({ value }) => value);
  const fault = useFieldFault(() => field.validate(text));
  const isLeftToRight = field.isPhone || field.isEmail || field.isPostcode;
  const common = {
    label: field.label,
    required: field.isRequired && markRequired,
    placeholder: field.hint,
    value: text,
    onChange: (next: string) => {
      holder.value = next;
      onChanged(field.isPhone ? latinDigits(next) : next);
    },
    error: fault,
    disabled: !enabled,
    maxLength: field.maxLength,
    autoComplete: field.autofill,
  };
  return field.isAddressLine ? (
    <TextArea
      {...common}
      rows={field.key === 'address_1' ? 2 : 1}
      className={field.key === 'address_1' ? styles.four : styles.two}
    />
  ) : (
    <TextField
      {...common}
      {...keyboardOf(field)}
      enterKeyHint="next"
      dir={isLeftToRight ? 'ltr' : undefined}
    />
  );
}

function firstText(field: AddressField): string {
  return field.isPhone ? persianPhoneDisplay(field.value, { groupLandline: false }) : field.value;
}

/** Keyboard type and input formatters of a field. */
function keyboardOf({ isPhone, isEmail, isPostcode, isIranian }: AddressField) {
  if (isPhone) return { inputMode: 'tel', formatters: [persianPhoneInput] } as const;
  if (isEmail) return { inputMode: 'email', autoCapitalize: 'off', spellCheck: false } as const;
  if (isPostcode && isIranian) return { inputMode: 'numeric', formatters: [latinDigitsInput] } as const;
  return {};
}
