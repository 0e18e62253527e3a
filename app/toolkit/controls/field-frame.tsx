import { createContext, type ReactNode, use } from 'react';
import { classNames } from '../class-names.ts';
import styles from './field-frame.module.css';
import type { FormChecks } from './form-checks.ts';
import { Icon } from './icon.tsx';
import type { IconName } from './icon-names.ts';

/** In a form the focus goes to the first wrong field, which tells its error. Anywhere else an error tells itself. */
export const FormContext = createContext<FormChecks | undefined>(undefined);

/** What stands around any field of a form. */
export interface FieldTexts {
  readonly label?: string;
  /** Puts a star after the name. */
  readonly required?: boolean;
  /** The name stands above the text from the start, so that a hint can be read. */
  readonly labelAbove?: boolean;
  /** Stays under the field until there is an `error`. */
  readonly helper?: ReactNode;
  readonly error?: ReactNode;
  /** It is wrong, which another text says for several fields. */
  readonly invalid?: boolean;
  readonly prefix?: IconName | ReactNode;
  readonly suffix?: ReactNode;
  readonly disabled?: boolean;
  readonly className?: string;
}

/** The box of a field with its name, icons and messages. The control inside takes `inputClass` and `describe`. */
export function FieldFrame({
  id,
  label,
  required,
  helper,
  error,
  invalid = Boolean(error),
  prefix,
  suffix,
  count,
  disabled,
  filled,
  className,
  children,
}: FieldTexts & {
  readonly id: string;
  readonly count?: string;
  /** Something stands in the field, so its name makes room. */
  readonly filled: boolean;
  readonly children: ReactNode;
}) {
  const message = error || helper;
  const isAlert = Boolean(error) && !use(FormContext);
  return (
    <div
      className={classNames(
        styles.field,
        label && styles.named,
        invalid && styles.invalid,
        disabled && styles.disabled,
        className,
      )}
    >
      <label className={styles.box} htmlFor={id}>
        {prefix && (
          <span className={styles.affix}>
            {typeof prefix === 'string' ? <Icon name={prefix as IconName} /> : prefix}
          </span>
        )}
        <span className={styles.middle} data-filled={filled || undefined}>
          {children}
          {label && (
            <span id={labelId(id)} className={styles.label}>
              {label}
              {required && <span aria-hidden> *</span>}
            </span>
          )}
        </span>
        {suffix && <span className={styles.affix}>{suffix}</span>}
      </label>
      {(message || count) && (
        <div className={styles.below}>
          <span id={messageId(id)} className={styles.message} role={isAlert ? 'alert' : undefined}>
            {message}
          </span>
          {count && <span aria-hidden>{count}</span>}
        </div>
      )}
    </div>
  );
}

export const inputClass = styles.input;

/** Ties the control to its name alone, without those of the buttons in the box, and to the message below it. */
export function describe(id: string, { label, required, helper, error, invalid }: FieldTexts) {
  return {
    id,
    'aria-labelledby': label ? labelId(id) : undefined,
    'aria-required': required,
    'aria-invalid': invalid ?? Boolean(error),
    'aria-describedby': error || helper ? messageId(id) : undefined,
  };
}

function labelId(id: string): string {
  return `${id}-label`;
}

function messageId(id: string): string {
  return `${id}-message`;
}
