/*
 * Renders one message as an article with sender, text and time. The one flag isMine picks both the
 * sender's label and the extra style, so the two always agree; the body passes through
 * zvMixedTextSpan before it is drawn.
 */
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { messageDate } from '../message-date.ts';
import type { SupportMessage } from '../support-message.ts';
import styles from './message-bubble.module.css';

/** Chat bubble, at the side of its sender. */
export function MessageBubble({ message: { isMine, body, createdAt } }: { message: SupportMessage }) {
  return (
    <article className={classNames(styles.bubble, isMine && styles.mine)}>
      <span className={styles.sender}>{isMine ? 'شما' : 'پشتیبانی زلورا'}</span>
      <p className={styles.body}>{zvMixedTextSpan(body)}</p>
      <time className={styles.time}>{messageDate(createdAt, true)}</time>
    </article>
  );
}
