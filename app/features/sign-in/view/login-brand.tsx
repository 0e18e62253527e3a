/*
 * Draws the head of the sign-in card, a greeting beside the logo, and the labels of its numbered
 * steps. It holds no state; the card derives the flags from whether a code is awaited.
 */
import { ZvLogo } from '../../../design/logo.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './login-brand.module.css';

/** Greets whoever signs in; `verification` when only the code is missing. */
export function LoginBrand({ verification }: { verification: boolean }) {
  return (
    <div className={styles.brand}>
      <div className={styles.signs}>
        <ZvLogo width={112} />
        <Icon name={verification ? 'verified_user' : 'person'} size={23} />
      </div>
      <p className={styles.title}>{verification ? 'فقط یک قدم دیگر' : 'سلام، خوش آمدید'}</p>
      <p className={styles.subtitle}>خرید و پیگیری سفارش‌ها</p>
    </div>
  );
}

/** One of the steps that lead to the account. */
export function StepLabel({
  number,
  label,
  active,
  done,
}: {
  /**
   * A string, since the card passes Persian digits; a check mark replaces it once `done` is true.
   */
  number: string;
  label: string;
  /**
   * When false, the attributes become undefined and are left out, so styles can match on their
   * mere presence.
   */
  active: boolean;
  done: boolean;
}) {
  return (
    <li
      className={styles.step}
      data-active={active || undefined}
      data-done={done || undefined}
      aria-current={active ? 'step' : undefined}
    >
      <span className={styles.number}>{done ? <Icon name="check" size={17} /> : number}</span>
      {label}
    </li>
  );
}
