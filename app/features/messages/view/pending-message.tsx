/*
 * Shows a message whose result is still awaited, with its text and two buttons that call the same
 * callback, told apart by a boolean. It keeps no state of its own: the heading, the text and the
 * busy buttons follow the thread on each render.
 */
import type { Ref } from 'react';
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { wordsOf } from '../message-operation.ts';
import type { MessageThreadController } from '../message-thread-controller.ts';
import styles from './pending-message.module.css';

/** The pending message, with the two ways out: to read its outcome back, or to send it again. */
export function PendingMessage({
  place,
  thread: { busy, pending },
  onRecover,
}: {
  place?: Ref<HTMLElement>;
  thread: Readonly<MessageThreadController>;
  /**
   * False asks what became of the message, true sends the same one again. The promise is not
   * awaited here, so the callback has to deal with its own failures.
   */
  onRecover: (retry: boolean) => Promise<void>;
}) {
  // May be empty, and then the paragraph is left out.
  const body = wordsOf(pending);
  return (
    <section ref={place} className={styles.panel}>
      <h2 className={styles.title}>
        <Icon name="schedule" />
        {busy ? 'در حال ارسال…' : 'در انتظار نتیجه'}
      </h2>
      {body !== '' && <p className={styles.body}>{zvMixedTextSpan(body)}</p>}
      <p className={styles.line}>این پیام محفوظ است. نتیجه را بررسی کنید تا پیام تکراری ساخته نشود.</p>
      <div className={styles.ways}>
        <Button variant="tonal" busy={busy} onClick={() => void onRecover(false)}>
          بررسی نتیجه
        </Button>
        <Button variant="text" decisive busy={busy} onClick={() => void onRecover(true)}>
          تلاش دوباره همین پیام
        </Button>
      </div>
    </section>
  );
}
