/*
 * Joins separate radio inputs into one question. The group passes its name, value and callback
 * down through a context, and each radio compares its own value with the group's to know whether
 * it is checked.
 */
import { createContext, type ReactNode, use, useId } from 'react';
import styles from './checkbox.module.css';
import type { ControlName } from './switch.tsx';

interface Group {
  readonly name: string;
  readonly value: unknown;
  choose(value: unknown): void;
}

const GroupContext = createContext<Group | undefined>(undefined);

/** One choice among the radios inside. */
export function RadioGroup<T>({
  label,
  value,
  onChange,
  error,
  children,
  className,
}: {
  /** The question, for screen readers. */
  label: string;
  /**
   * While undefined, no radio with a defined value is checked.
   */
  value: T | undefined;
  onChange: (value: T) => void;
  /** What is wrong with the answer, above the choices. */
  error?: string | undefined;
  children: ReactNode;
  className?: string;
}) {
  // Serves as the shared `name` that makes the browser treat the inputs as one group, and as the
  // stem of the error's id.
  const name = useId();
  // The resulting `aria-invalid` is what `FormChecks.showFault()` searches for; it then focuses
  // the first input inside.
  const isWrong = error !== undefined;
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={className}
      {...(isWrong && { 'aria-invalid': true, 'aria-describedby': `${name}-error` })}
    >
      {isWrong && (
        <p id={`${name}-error`} className={styles.error}>
          {error}
        </p>
      )}
      <GroupContext value={{ name, value, choose: (chosen) => onChange(chosen as T) }}>
        {children}
      </GroupContext>
    </div>
  );
}

export interface RadioProps extends ControlName {
  readonly value: unknown;
  readonly disabled?: boolean;
}

export function Radio({ value, ...rest }: RadioProps) {
  const group = use(GroupContext);
  return (
    <input
      {...rest}
      type="radio"
      className={styles.radio}
      name={group?.name}
      checked={group?.value === value}
      onChange={() => group?.choose(value)}
    />
  );
}
