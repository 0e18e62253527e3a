import type { Clock } from '../../base/clock.ts';
import { EventDeliveryGate } from '../../data/live/event-delivery-gate.ts';
import { type AccountEventKind, catalogEventKinds } from '../../data/live/event-kinds.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { AccountNews } from './account-news.ts';
import type { OrderHints } from './order-hints.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'sessionIdentity'>;
  readonly news: Pick<AccountNews, 'apply'>;
  readonly orderHints: Pick<OrderHints, 'announce'>;
}

/** Lets every event in once, however many roads it comes on: websocket, reader or push message. */
export class EventIntake {
  private readonly _hub: Surroundings;
  private readonly _gate: EventDeliveryGate;

  constructor(hub: Surroundings, clock: Clock) {
    this._hub = hub;
    this._gate = new EventDeliveryGate({ clock });
  }

  /**
   * Lets in an event that the websocket brings, and announces an order's; false drops one that has come before. What
   * the catalog tells is told to everybody.
   */
  admitFromSocket(kind: string, eventId: string | undefined): boolean {
    const scope = catalogEventKinds.has(kind) ? 'catalog' : (this._hub.auth.sessionIdentity ?? 'guest');
    if (!this._gate.accept(eventId, kind, scope)) return false;
    this._hub.orderHints.announce(kind, eventId);
    return true;
  }

  /** Takes an event that the account's reader has brought. */
  takeAccountEvent(kind: AccountEventKind, eventId: string | undefined): void {
    if (this.applyOnce(kind, eventId)) this._hub.orderHints.announce(kind, eventId);
  }

  /** Applies an event of the signed-in account, unless it has come before. */
  applyOnce(kind: AccountEventKind, eventId: string | undefined): boolean {
    const { auth, news } = this._hub;
    const { sessionIdentity } = auth;
    if (sessionIdentity === undefined || !this._gate.accept(eventId, kind, sessionIdentity)) return false;
    news.apply(kind);
    return true;
  }

  /** Another account begins: it has heard nothing yet. */
  clear(): void {
    this._gate.clear();
  }
}
