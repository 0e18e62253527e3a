import { zvSentence } from '../../../design/text/sentence.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './checkout-notice.module.css';

/** Tells something about the order: good news, or with `error` what stands against it. */
export function CheckoutNotice({ text, error = false }: { text: string; error?: boolean }) {
  return (
    <p className={classNames(styles.notice, error && styles.error)} role={error ? 'alert' : 'status'}>
      <Icon name={error ? 'info' : 'check_circle'} />
      <span>{zvSentence(text)}</span>
    </p>
  );
}
