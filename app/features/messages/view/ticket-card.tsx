import { persianDigits } from '../../../base/digits.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { plainText } from '../../../base/plain-text.ts';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { Badge } from '../../../toolkit/controls/badge.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { messageDate } from '../message-date.ts';
import type { MessageSchema } from '../message-schema.ts';
import { MessageStatus } from './message-status.tsx';
import styles from './ticket-card.module.css';

/** Row of a conversation: subject, last message, and a badge for unread answers. */
export function TicketCard({
  ticket,
  schema,
  onOpen,
}: {
  ticket: JsonObject;
  schema: MessageSchema;
  onOpen: () => void;
}) {
  const { unread_count: unread, last_message: last, status } = ticket;
  const count =
    typeof unread === 'number' && unread >= 1 ? persianDigits(String(Math.trunc(unread))) : undefined;
  const label = schema.statusLabel(textForm(status));
  const lastWords = plainText(last);
  return (
    <button type="button" className={styles.card} onClick={onOpen}>
      <Badge mark={count}>
        <Icon name={status === 'closed' ? 'task_alt' : 'forum'} className={styles.icon} />
      </Badge>
      {count !== undefined && <span className={styles.unseen}>پاسخ تازه؛ </span>}
      <span className={styles.texts}>
        <ZvProductName text={plainText(ticket.subject)} maxLines={2} className={styles.subject} />
        {lastWords !== '' && <span className={styles.last}>{zvMixedTextSpan(lastWords)}</span>}
        <span className={styles.foot}>
          {label !== '' && <MessageStatus text={label} />}
          <span className={styles.date}>{messageDate(ticket.updated_at)}</span>
        </span>
      </span>
      <Icon name="chevron_right" className={styles.chevron} />
    </button>
  );
}
