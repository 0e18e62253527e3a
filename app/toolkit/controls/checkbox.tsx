import styles from './checkbox.module.css';
import type { ToggleProps } from './switch.tsx';

export interface CheckboxProps extends ToggleProps {
  readonly required?: boolean;
  /** It must be ticked, and is not. */
  readonly invalid?: boolean;
  /** Some of what it stands for is ticked, and some is not. */
  readonly mixed?: boolean;
}

export function Checkbox({ checked, onChange, required, invalid, mixed = false, ...rest }: CheckboxProps) {
  return (
    <input
      {...rest}
      ref={(box) => {
        if (box) box.indeterminate = mixed;
      }}
      type="checkbox"
      className={styles.checkbox}
      checked={checked}
      aria-required={required}
      aria-invalid={invalid}
      onChange={(event) => onChange(event.target.checked)}
    />
  );
}
