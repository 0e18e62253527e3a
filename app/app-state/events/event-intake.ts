import type { Clock } from '../../base/clock.ts';
import { EventDeliveryGate } from '../../data/live/event-delivery-gate.ts';
import type { AccountEventKind, ShopEvent } from '../../data/live/event-kinds.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { CatalogChanges } from '../catalog/catalog-changes.ts';
import type { AccountNews } from './account-news.ts';
import type { OrderHints } from './order-hints.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'sessionIdentity'>;
  readonly changes: Pick<CatalogChanges, 'apply'>;
  readonly news: Pick<AccountNews, 'apply'>;
  readonly orderHints: Pick<OrderHints, 'announce'>;
}

/** Deduplicates live events, which may come by websocket, by the account's reader and by push, and applies each once. */
export class EventIntake {
  private readonly _hub: Surroundings;
  private readonly _gate: EventDeliveryGate;

  constructor(hub: Surroundings, clock: Clock) {
    this._hub = hub;
    this._gate = new EventDeliveryGate({ clock });
  }

  /** Takes what the websocket or the account's reader tells. What concerns the catalog is told to everybody. */
  take(event: ShopEvent): void {
    const { changes, orderHints } = this._hub;
    const { name, eventId } = event;
    if (event.about === 'account') {
      if (this.applyOnce(event.name, eventId)) orderHints.announce(name, eventId);
    } else if (this._gate.accept(eventId, name, 'catalog')) {
      changes.apply(CatalogChange.event(name, event.data));
    }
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
