import { Broadcast } from '../../base/broadcast.ts';
import type { Clock } from '../../base/clock.ts';
import { dropOldest } from '../../base/drop-oldest.ts';
import { PassLoop } from '../../base/pass-loop.ts';
import { EventDeliveryGate } from '../../data/live/event-delivery-gate.ts';
import { type AccountEventKind, orderKind } from '../../data/live/event-kinds.ts';
import type { Notice } from '../../features/notices/notice.ts';
import type { OrderNotice } from '../../features/notices/order-notice.ts';
import { recoverOrderNotices } from '../../features/notices/recover-order-notices.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { AccountNews } from './account-news.ts';
import { OrdersInSight } from './orders-in-sight.ts';
import type { PushServices } from './push-services.ts';

/** A notice to show while the application is in front. */
export interface ForegroundOrderNotice {
  readonly eventId: string;
  readonly orderId: number;
  readonly order: OrderNotice | undefined;
  /** The sign-in to which it belongs. */
  readonly session: string;
}

interface Surroundings {
  readonly auth: Pick<AuthController, 'sessionIdentity'>;
  readonly foreground: boolean;
  readonly bootstrap: Pick<Bootstrap, 'capability'>;
  readonly news: Pick<AccountNews, 'refreshInbox' | 'readInbox'>;
  readonly pushes: Pick<PushServices, 'controller'>;
}

const kinds: ReadonlySet<string> = new Set<AccountEventKind>([orderKind, 'notification.created']);
const mostEvents = 100;
const newFor = 120_000;

/** Turns order events into notices. An event says only that something has happened: the inbox tells what. */
export class OrderHints {
  readonly notices = new Broadcast<ForegroundOrderNotice>();
  readonly inSight = new OrdersInSight();
  private readonly _hub: Surroundings;
  private readonly _clock: Clock;
  private readonly _recover: typeof recoverOrderNotices;
  private readonly _gate: EventDeliveryGate;
  private readonly _pending = new Set<string>();
  private readonly _checks = new PassLoop(() => this._check());

  constructor(hub: Surroundings, clock: Clock, recover = recoverOrderNotices) {
    this._hub = hub;
    this._clock = clock;
    this._recover = recover;
    this._gate = new EventDeliveryGate({ clock });
  }

  /** Takes note of an event; only those about orders matter here, and each one once. */
  announce(kind: string, eventId: string | undefined): void {
    const { auth, foreground, bootstrap } = this._hub;
    const { sessionIdentity } = auth;
    const mayBeShown =
      foreground && sessionIdentity !== undefined && bootstrap.capability('account_notifications');
    if (!mayBeShown || !kinds.has(kind) || eventId === undefined) return;
    if (!this._gate.accept(eventId, 'order', sessionIdentity)) return;
    this._pending.add(eventId);
    dropOldest(this._pending, mostEvents);
    void this._checks.request();
  }

  /** Another account begins. */
  clear(): void {
    this._pending.clear();
  }

  private async _check(): Promise<void> {
    const { foreground, auth, news } = this._hub;
    const { sessionIdentity: session } = auth;
    if (!foreground || session === undefined) return;
    const eventIds = new Set(this._pending);
    this._pending.clear();
    const isCurrent = () => this._hub.foreground && auth.sessionIdentity === session;
    try {
      await this._recover({
        clock: this._clock,
        isCurrent,
        eventIds,
        readInbox: (path) => news.readInbox(path),
        onItems: (notices) => this._showNewest(notices, session, isCurrent),
      });
    } catch {
      // The notification itself is in the inbox.
    }
  }

  /** Shows the first notice that is new, unread and shown neither by the phone itself nor by a page; one is enough. */
  private async _showNewest(
    found: readonly Notice[],
    session: string,
    isCurrent: () => boolean,
  ): Promise<void> {
    const { news, pushes } = this._hub;
    news.refreshInbox();
    for (const { eventId, orderId, order, createdAt = 0 } of found) {
      const isNew = Math.abs(this._clock.now() - createdAt) <= newFor;
      if (!order || !isNew || (await pushes.controller?.claimForeground(eventId)) === false) continue;
      if (!isCurrent() || this.inSight.has(orderId)) continue;
      this.notices.add({ eventId, orderId, order, session });
      return;
    }
  }
}
