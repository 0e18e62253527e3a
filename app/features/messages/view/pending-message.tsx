import type { Ref } from 'react';
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { ZvUnansweredWays } from '../../../design/unanswered-ways.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { readFrom } from '../../../toolkit/pages/read-from.ts';
import { wordsOf } from '../message-operation.ts';
import type { MessageThreadController } from '../message-thread-controller.ts';
import styles from './pending-message.module.css';

/** Whoever has just sent it hears how it stands, and goes on there. */
export function readPending(place: HTMLElement | null): void {
  if (place) readFrom(place, place.querySelector('[role=status]')?.textContent ?? '');
}

/** A message of which nobody knows yet whether it has arrived, with the two ways to find out. */
export function PendingMessage({
  place,
  thread: { busy, pending, standing, waitsForLine },
  onRecover,
}: {
  place: Ref<HTMLElement>;
  thread: Readonly<MessageThreadController>;
  onRecover: (retry: boolean) => Promise<void>;
}) {
  const body = wordsOf(pending);
  const neverArrived = standing.phase === 'unanswered' && standing.neverArrived;
  return (
    <section ref={place} className={styles.panel}>
      <h2 className={styles.title}>
        <Icon name="schedule" />
        {busy ? 'در حال ارسال…' : 'در انتظار نتیجه'}
      </h2>
      {body !== '' && <p className={styles.body}>{zvMixedTextSpan(body)}</p>}
      <p className={styles.line} role="status">
        {waitsForLine
          ? 'این پیام محفوظ است و با برگشتن ارتباط خودبه‌خود فرستاده می‌شود؛ فقط یک بار ثبت می‌شود.'
          : 'این پیام محفوظ است. نتیجه را بررسی کنید تا پیام تکراری ساخته نشود.'}
      </p>
      <div className={styles.ways}>
        <ZvUnansweredWays
          busy={busy}
          onAsk={() => void onRecover(false)}
          next={{ label: 'تلاش دوباره همین پیام', onPress: () => void onRecover(true) }}
          isTold={neverArrived}
          main="tonal"
        />
      </div>
    </section>
  );
}
