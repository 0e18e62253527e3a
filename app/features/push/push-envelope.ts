import { isJsonObject } from '../../base/json.ts';
import { type AccountEventKind, readPushedKind } from '../../data/live/event-kinds.ts';

/** One account event that came as a push message: all that a push message may say. */
export class PushEnvelope {
  readonly eventId: string;
  /** For which registration at the shop it is meant. */
  readonly bindingId: string;
  readonly kind: AccountEventKind;
  /** The shopper tapped its notification. */
  readonly opened: boolean;

  private constructor(eventId: string, bindingId: string, kind: AccountEventKind, opened: boolean) {
    this.eventId = eventId;
    this.bindingId = bindingId;
    this.kind = kind;
    this.opened = opened;
  }

  static validOpaque(text: unknown): text is string {
    return typeof text === 'string' && /^[A-Za-z0-9._:-]{16,128}$/.test(text);
  }

  /** Nothing unless the payload holds exactly the three texts. */
  static parse(payload: unknown, opened: boolean): PushEnvelope | undefined {
    if (!isJsonObject(payload) || Object.keys(payload).length !== 3) return undefined;
    const { event_id: eventId, binding_id: bindingId } = payload;
    const kind = readPushedKind(payload.kind);
    const isEvent = typeof eventId === 'string' && /^[A-Za-z0-9._:-]{1,128}$/.test(eventId);
    if (!isEvent || !PushEnvelope.validOpaque(bindingId) || !kind) return undefined;
    return new PushEnvelope(eventId, bindingId, kind, opened);
  }

  /** Reads what the phone tells of a push message. */
  static fromNative(event: unknown): PushEnvelope | undefined {
    if (!isJsonObject(event) || typeof event.opened !== 'boolean') return undefined;
    return PushEnvelope.parse(event.data, event.opened);
  }
}
