import { parseInstant } from '../../base/instant.ts';
import { intValue, type JsonObject, objectList, textForm } from '../../base/json.ts';
import { orderKind } from '../../data/live/event-kinds.ts';
import { OrderNotice } from './order-notice.ts';

/** Notification of the account's inbox, parsed from the shop's JSON. What can't be read is missing. */
export class Notice {
  readonly eventId: string;
  readonly title: string | undefined;
  readonly body: string | undefined;
  /** 0 when it names none. */
  readonly orderId: number;
  readonly createdAt: number | undefined;
  readonly isRead: boolean | undefined;
  /** It tells of an order; the application knows no other kind. */
  readonly isOfOrder: boolean;
  /** The news of the order, as long as it is unread. */
  readonly order: OrderNotice | undefined;
  private readonly _json: Readonly<JsonObject>;

  constructor(json: Readonly<JsonObject>) {
    const { event_id: eventId, title, body, read } = json;
    this._json = json;
    this.eventId = typeof eventId === 'string' ? eventId : '';
    this.title = typeof title === 'string' ? title : undefined;
    this.body = typeof body === 'string' ? body : undefined;
    this.orderId = intValue(json.order_id);
    this.createdAt = parseInstant(textForm(json.created_at));
    this.isRead = typeof read === 'boolean' ? read : undefined;
    this.isOfOrder = json.kind === orderKind;
    this.order = OrderNotice.resolve(json, this.eventId);
  }

  /** Those of a page of the inbox, in the shop's order. */
  static listOf(items: unknown): Notice[] {
    return objectList(items).map((item) => new Notice(item));
  }

  asRead(): Notice {
    return new Notice({ ...this._json, read: true });
  }
}
