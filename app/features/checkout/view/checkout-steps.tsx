import { zvSentence } from '../../../design/text/sentence.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { CheckoutStep } from './checkout-screen-state.ts';
import styles from './checkout-steps.module.css';

const steps = [
  { label: 'نشانی', icon: 'location_on' },
  { label: 'ارسال و پرداخت', icon: 'local_shipping' },
  { label: 'بررسی نهایی', icon: 'checklist' },
] as const;

export function stepName(step: CheckoutStep): string {
  return `مرحله ${step + 1} از ۳ · ${steps[step].label}`;
}

/** Stepper: how far the shopper has come. */
export function CheckoutSteps({ step }: { step: CheckoutStep }) {
  return (
    <ol className={styles.steps}>
      {steps.map(({ label, icon }, place) => (
        <li
          key={label}
          className={classNames(styles.step, place <= step && styles.reached)}
          aria-current={place === step ? 'step' : undefined}
        >
          <span className={styles.badge}>
            <Icon name={icon} size={20} />
          </span>
          {label}
        </li>
      ))}
    </ol>
  );
}

/** The same in one line, where there is little room. */
export function CheckoutStepLine({ step }: { step: CheckoutStep }) {
  return <h2 className={styles.line}>{zvSentence(stepName(step))}</h2>;
}
