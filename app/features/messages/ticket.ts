import { parseInstant } from '../../base/instant.ts';
import { intValue, isFilledObject, type JsonObject, textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { SupportMessage } from './support-message.ts';

/** A conversation with the support, parsed from the shop's JSON. What is missing there is empty. */
export class Ticket {
  /** 0 when it can't be read. */
  readonly id: number;
  readonly subject: string;
  /** The shop's own word, for `MessageSchema.statusLabel`. */
  readonly status: string;
  readonly isClosed: boolean;
  /** How many answers the shopper has yet to read. */
  readonly unreadCount: number;
  readonly lastMessage: string;
  /** Milliseconds since 1970. */
  readonly updatedAt: number | undefined;
  /** The question with which it began, as a message like the others. */
  readonly opening: SupportMessage | undefined;
  /** As the shop has sent it. */
  readonly json: JsonObject;

  constructor(json: JsonObject) {
    const { unread_count: unread } = json;
    this.id = intValue(json.id);
    this.subject = plainText(json.subject);
    this.status = textForm(json.status);
    this.isClosed = this.status === 'closed';
    this.unreadCount = typeof unread === 'number' ? Math.trunc(unread) : 0;
    this.lastMessage = plainText(json.last_message);
    this.updatedAt = parseInstant(json.updated_at);
    const opening = new SupportMessage({ ...json, id: 0, sender_role: 'customer' });
    this.opening = opening.body.trim() === '' ? undefined : opening;
    this.json = json;
  }

  /** Nothing stands for an answer that tells of no conversation. */
  static resolve(json: unknown): Ticket | undefined {
    return isFilledObject(json) ? new Ticket(json) : undefined;
  }

  asRead(): Ticket {
    return new Ticket({ ...this.json, unread_count: 0 });
  }
}
