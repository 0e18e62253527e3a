/*
 * Draws a checkbox tile and, when there is an error, a paragraph below it. One generated id ties
 * them together, so that the error becomes the description of the box.
 */
import { useId } from 'react';
import type { CheckboxProps } from './checkbox.tsx';
import { CheckboxTile } from './list-tile.tsx';
import styles from './tick-field.module.css';

/** A box to tick in a form, with what is wrong below it. */
export function TickField({
  title,
  error,
  required,
  ...checkbox
}: Omit<CheckboxProps, 'invalid' | 'mixed'> & {
  readonly title: string;
  /**
   * Only `undefined` means no error: an empty string still marks the box invalid and draws the
   * paragraph.
   */
  readonly error?: string | undefined;
}) {
  const id = useId();
  return (
    <div>
      <CheckboxTile
        title={
          <>
            {title}
            {required && <span aria-hidden> *</span>}
          </>
        }
        required={required}
        {...checkbox}
        {...(error !== undefined && { invalid: true, 'aria-describedby': id })}
      />
      {error !== undefined && (
        <p id={id} className={styles.error}>
          {error}
        </p>
      )}
    </div>
  );
}
