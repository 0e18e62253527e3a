/*
 * Draws one conversation as a single button, so that a tap anywhere on it calls the same callback.
 * What it shows is derived from the ticket on each render; only the words for the status come from
 * the schema. An empty last message or status label leaves no element behind.
 */
import { persianDigits } from '../../../base/digits.ts';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { Badge } from '../../../toolkit/controls/badge.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { messageDate } from '../message-date.ts';
import type { MessageSchema } from '../message-schema.ts';
import type { Ticket } from '../ticket.ts';
import { MessageStatus } from './message-status.tsx';
import styles from './ticket-card.module.css';

/** Row of a conversation: subject, last message, and a badge for unread answers. */
export function TicketCard({
  ticket,
  schema,
  onOpen,
}: {
  ticket: Ticket;
  schema: MessageSchema;
  onOpen: () => void;
}) {
  const { subject, status, isClosed, unreadCount, lastMessage, updatedAt } = ticket;
  // When this is empty the foot holds the date alone.
  const label = schema.statusLabel(status);
  // Governs the badge and the words before the subject together. With 3 unread answers the badge
  // shows that number in Persian digits; with 0 it gets undefined, not a zero.
  const isUnread = unreadCount > 0;
  return (
    <button type="button" className={styles.card} onClick={onOpen}>
      <Badge mark={isUnread ? persianDigits(String(unreadCount)) : undefined}>
        <Icon name={isClosed ? 'task_alt' : 'forum'} className={styles.icon} />
      </Badge>
      {isUnread && <span className={styles.unseen}>پاسخ تازه؛ </span>}
      <span className={styles.texts}>
        <ZvProductName text={subject} maxLines={2} className={styles.subject} />
        {lastMessage !== '' && <span className={styles.last}>{zvMixedTextSpan(lastMessage)}</span>}
        <span className={styles.foot}>
          {label !== '' && <MessageStatus text={label} />}
          <span className={styles.date}>{messageDate(updatedAt)}</span>
        </span>
      </span>
      <Icon name="chevron_right" className={styles.chevron} />
    </button>
  );
}
