import { parseInstant } from '../../base/instant.ts';
import { isInteger, type JsonObject } from '../../base/json.ts';
import { orderKind } from '../../data/live/event-kinds.ts';
import { orderStates } from '../orders/order-states.ts';
import { noticeNumber } from './notice-number.ts';

const slug = /^[a-z][a-z0-9_-]{0,47}$/;
const zeroWidthNonJoiner = '\u200c';
const persianWords = /^[\u0621-\u063a\u0641-\u064aپچژگکیۀ\u200c ]+$/;
const longestLabel = 48;
/** In digits. */
const longestNumber = 16;

/** The status of an order as a notification tells it. */
export class OrderNotice {
  readonly eventId: string;
  /** The shop's word for it, such as "completed", or the empty text. */
  readonly status: string;
  /** The same in Persian, or the empty text. */
  readonly label: string;

  constructor(eventId: string, status: string, label: string) {
    this.eventId = eventId;
    this.status = status;
    this.label = label;
  }

  static validEvent(eventId: string): boolean {
    const number = noticeNumber(eventId);
    return number !== undefined && number.length <= longestNumber;
  }

  /** Reads an unread notification about an order; nothing for any other one. */
  static resolve(item: JsonObject, eventId: string): OrderNotice | undefined {
    const isUnreadOrder =
      OrderNotice.validEvent(eventId) &&
      item.event_id === eventId &&
      item.kind === orderKind &&
      item.read === false &&
      isInteger(item.order_id) &&
      item.order_id > 0 &&
      parseInstant(item.created_at) !== undefined;
    if (!isUnreadOrder) return undefined;
    const { status: word } = item;
    const status = typeof word === 'string' && slug.test(word) ? word.replace(/^wc-/, '') : '';
    const label = status && readLabel(item.status_label);
    return new OrderNotice(eventId, status, orderStates.get(status)?.notice ?? label);
  }

  get message(): string {
    return this.label ? `وضعیت سفارش شما · ${this.label}` : 'وضعیت سفارش شما تغییر کرد.';
  }
}

/** Path of the inbox page that holds one event alone. */
export function inboxPathOf(eventId: string): string {
  const next = BigInt(noticeNumber(eventId) ?? 0) + 1n;
  return `/account/notifications?before=${next}&limit=1`;
}

function readLabel(value: unknown): string {
  const label = typeof value === 'string' ? value.trim() : '';
  const isReadable =
    label.length <= longestLabel &&
    persianWords.test(label) &&
    label.replaceAll(zeroWidthNonJoiner, '').trim() !== '';
  return isReadable ? label : '';
}
