import styles from './checkbox.module.css';
import type { ToggleProps } from './switch.tsx';

export function Checkbox({
  checked,
  onChange,
  disabled,
  label,
  invalid,
}: ToggleProps & { readonly invalid?: boolean }) {
  return (
    <input
      type="checkbox"
      className={styles['checkbox']}
      checked={checked}
      disabled={disabled}
      aria-label={label}
      aria-invalid={invalid}
      onChange={(event) => onChange(event.target.checked)}
    />
  );
}
