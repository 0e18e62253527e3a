import styles from './checkbox.module.css';
import type { ToggleProps } from './switch.tsx';

export interface CheckboxProps extends ToggleProps {
  /** It must be ticked, and is not. */
  readonly invalid?: boolean;
}

export function Checkbox({ checked, onChange, invalid, ...rest }: CheckboxProps) {
  return (
    <input
      {...rest}
      type="checkbox"
      className={styles['checkbox']}
      checked={checked}
      aria-invalid={invalid}
      onChange={(event) => onChange(event.target.checked)}
    />
  );
}
