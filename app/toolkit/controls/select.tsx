/*
 * Shows the label of the chosen item in a button that looks like a field, and opens a menu of the
 * items when pressed. The caller holds the value; the only state here is whether the menu is open,
 * which `aria-expanded` reports.
 */
import { useId, useState } from 'react';
import { classNames } from '../class-names.ts';
import { type MenuItem, showChoices } from '../overlays/menu.tsx';
import { usePageStack } from '../pages/page-stack-view.tsx';
import { describe, FieldFrame, type FieldTexts, inputClass } from './field-frame.tsx';
import { Icon } from './icon.tsx';
import styles from './select.module.css';

/**
 * `suffix` is left out because the arrow takes its place.
 */
export interface SelectProps<T> extends Omit<FieldTexts, 'suffix'> {
  readonly label: string;
  readonly items: readonly MenuItem<T>[];
  /** One of the items' values; any other leaves the field empty. */
  readonly value: T | undefined;
  readonly onChange: (value: T) => void;
}

/** Chooses one of several values from a menu under the field. */
export function Select<T>({ items, value, onChange, ...frame }: SelectProps<T>) {
  const id = useId();
  const stack = usePageStack();
  const chosen = items.find((item) => item.value === value);
  const [isOpen, setIsOpen] = useState(false);
  const open = async (field: Element) => {
    // The menu is anchored to the whole label around the button, or to the button itself if there
    // is none.
    const anchor = field.closest('label') ?? field;
    setIsOpen(true);
    const next = await showChoices(stack, { anchor, items, selected: value, label: frame.label });
    setIsOpen(false);
    // `undefined` counts as no choice, and picking the current item again, such as 2 while `value`
    // is 2, does not call `onChange`.
    if (next !== undefined && next !== value) onChange(next);
  };
  return (
    <FieldFrame {...frame} id={id} filled={chosen !== undefined} suffix={<Icon name="keyboard_arrow_down" />}>
      <button
        type="button"
        {...describe(id, frame)}
        role="combobox"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        className={classNames(inputClass, styles.select)}
        disabled={frame.disabled}
        onClick={(event) => void open(event.currentTarget)}
      >
        <span className={styles.value}>{chosen?.label}</span>
      </button>
    </FieldFrame>
  );
}
