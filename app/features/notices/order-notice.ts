import type { JsonObject } from '../../base/json.ts';

/** What a notification says about an order. */
export class OrderNotice {
  readonly eventId: string;
  /** The shop's word for it, such as "completed". */
  readonly status: string;
  /** The same in Persian, or the empty text. */
  readonly label: string;

  constructor(eventId: string, status: string, label: string) {
    this.eventId = eventId;
    this.status = status;
    this.label = label;
  }

  /** Reads a notification; nothing for now: @notAvailable */
  static resolve(_item: JsonObject, _eventId: string): OrderNotice | undefined {
    return undefined;
  }

  get message(): string {
    return this.label ? `وضعیت سفارش شما · ${this.label}` : 'وضعیت سفارش شما تغییر کرد.';
  }
}
