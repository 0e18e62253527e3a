import { memo } from 'react';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { messageDate } from '../message-date.ts';
import styles from './message-bubble.module.css';

/** Chat bubble, at the side of its sender. */
export const MessageBubble = memo(function MessageBubble({ message }: { message: JsonObject }) {
  const isMine = message.sender_role === 'customer';
  return (
    <article className={classNames(styles.bubble, isMine && styles.mine)}>
      <span className={styles.sender}>{isMine ? 'شما' : 'پشتیبانی زلورا'}</span>
      <p className={styles.body}>{zvMixedTextSpan(textForm(message.body))}</p>
      <time className={styles.time}>{messageDate(message.created_at, true)}</time>
    </article>
  );
});
