import { useState } from 'react';
import { sameItems } from '../../../base/same-items.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './checkout-notice.module.css';

interface NoticeProps {
  readonly text: string;
  readonly error?: boolean;
}

/** Notice about the order: good news, or with `error` what stands against it. */
export function CheckoutNotice({ text, error = false }: NoticeProps) {
  return (
    <p className={classNames(styles.notice, error && styles.error)} role={error ? 'alert' : 'status'}>
      <Icon name={error ? 'info' : 'check_circle'} />
      <span>{zvSentence(text)}</span>
    </p>
  );
}

/** What stands against the order now. Its room stays when it has gone: nothing moves under the finger. */
export function CheckoutFaults({ texts }: { texts: readonly string[] }) {
  const [last, setLast] = useState(texts);
  if (texts.length > 0 && !sameItems(texts, last)) setLast(texts);
  if (last.length === 0) return null;
  return (
    <div className={styles.faults} data-free={texts.length === 0 || undefined}>
      {last.map((text, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a fault is known by its words alone
        <CheckoutNotice key={place} error text={text} />
      ))}
    </div>
  );
}
