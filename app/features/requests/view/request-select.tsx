/*
 * Lets the shopper choose one of a field's options. The control looks like a field but is a
 * button: pressing it opens a sheet with the options, and the option pressed there closes the
 * sheet with its value. That value goes to onChange under the field's key; the choice itself is
 * kept by the caller and comes back as `value`.
 */
import { useId, useState } from 'react';
import { textForm } from '../../../base/json.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { moveThroughEntries } from '../../../toolkit/overlays/move-through-entries.ts';
import { showSheet } from '../../../toolkit/overlays/sheet.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { withDrawnKeys } from './drawn-keys.ts';
import type { RequestControlProps } from './request-control.tsx';
import styles from './request-select.module.css';

/** A choice among few or many: they are shown on a sheet of their own. */
export function RequestSelect({ field, value, error, enabled, onChange }: RequestControlProps) {
  const stack = usePageStack();
  const context = useViewContext();
  const id = useId();
  // Brought to text, since the values of the options are compared with it as strings.
  const chosen = textForm(value);
  const { key, options, required } = field;
  // True also for a stored value that the schema no longer offers, and when there are no options
  // at all.
  const isUnanswered = options.every((option) => option.value !== chosen);
  // Only tells assistive technology, by aria-expanded, whether the sheet is open; the sheet itself
  // is not drawn from it.
  const [isOpen, setIsOpen] = useState(false);
  const open = async () => {
    setIsOpen(true);
    // Waits until the sheet is closed. The result is the chosen value, or undefined when it was
    // closed without a choice.
    const next = await showSheet<string>(stack, {
      label: field.label,
      // Drawn with the `chosen` of the moment of opening. That is enough, as pressing an option
      // closes the sheet at once.
      view: (route) => (
        <div className={styles.choices}>
          <h2 className={styles.title}>{field.label}</h2>
          <div role="listbox" aria-label={field.label}>
            {withDrawnKeys(options, (option) => option.value).map(({ drawnKey, item: option }, index) => {
              const isChosen = option.value === chosen;
              // Focus starts at the chosen option, or at the first when none is chosen, so that
              // the arrow keys have a place to begin. `undefined` in place of false leaves the
              // attribute off the other options.
              return (
                <button
                  key={drawnKey}
                  type="button"
                  role="option"
                  aria-selected={isChosen}
                  className={styles.choice}
                  data-autofocus={isChosen || (isUnanswered && index === 0) || undefined}
                  onClick={() => route.close(option.value)}
                  onKeyDown={moveThroughEntries}
                >
                  {option.label}
                  {isChosen && <Icon name="check" />}
                </button>
              );
            })}
          </div>
        </div>
      ),
    });
    setIsOpen(false);
    // An undefined result must not wipe out the earlier answer, and the control may be gone by the
    // time the sheet closes.
    if (next !== undefined && context.mounted) onChange(key, next);
  };
  // The button is named by the label's text alone, without the star, and aria-required says the
  // rest. aria-describedby points to the error only while that paragraph is drawn, else it would
  // name an id that doesn't exist.
  return (
    <div>
      <label className={styles.field} htmlFor={id} data-disabled={!enabled || undefined}>
        <span className={styles.texts}>
          <span className={styles.label}>
            <span id={`${id}-label`}>{field.label}</span>
            {required && <span aria-hidden> *</span>}
          </span>
          {/* All that stands in it is read as the value. */}
          <button
            id={id}
            type="button"
            className={styles.value}
            role="combobox"
            aria-haspopup="listbox"
            aria-expanded={isOpen}
            aria-labelledby={`${id}-label`}
            aria-required={required}
            aria-invalid={error !== undefined}
            aria-describedby={error === undefined ? undefined : `${id}-error`}
            disabled={!enabled}
            onClick={() => void open()}
          >
            {options.find((option) => option.value === chosen)?.label ?? 'انتخاب کنید'}
          </button>
        </span>
        <Icon name="keyboard_arrow_down" />
      </label>
      {error !== undefined && (
        <p id={`${id}-error`} className={styles.error}>
          {error}
        </p>
      )}
    </div>
  );
}
