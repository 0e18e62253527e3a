import { createContext, type ReactNode, use, useId } from 'react';
import styles from './checkbox.module.css';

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
  children,
  className,
}: {
  /** The question, for screen readers. */
  label: string;
  value: T | undefined;
  onChange: (value: T) => void;
  children: ReactNode;
  className?: string;
}) {
  const name = useId();
  return (
    <div role="radiogroup" aria-label={label} className={className}>
      <GroupContext value={{ name, value, choose: (chosen) => onChange(chosen as T) }}>
        {children}
      </GroupContext>
    </div>
  );
}

export function Radio({ value, disabled, label }: { value: unknown; disabled?: boolean; label?: string }) {
  const group = use(GroupContext);
  return (
    <input
      type="radio"
      className={styles['radio']}
      name={group?.name}
      checked={group?.value === value}
      disabled={disabled}
      aria-label={label}
      onChange={() => group?.choose(value)}
    />
  );
}
