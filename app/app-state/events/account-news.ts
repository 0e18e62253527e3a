import type { Clock } from '../../base/clock.ts';
import type { JsonObject } from '../../base/json.ts';
import { Throttle } from '../../base/throttle.ts';
import { unreachable } from '../../base/unreachable.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';
import type { RecentlyViewedSync } from '../../data/collections/recently-viewed-sync.ts';
import { type AccountEventKind, isShownInAccount } from '../../data/live/event-kinds.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { Collections } from '../collections/collections.ts';
import type { PushServices } from './push-services.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'hasAccount' | 'accountInvalidated' | 'request'>;
  readonly bootstrap: Pick<Bootstrap, 'capability'>;
  readonly cart: Pick<CloudCart, 'invalidate'>;
  readonly favorites: Pick<FavoritesSync, 'invalidate'>;
  readonly history: Pick<RecentlyViewedSync, 'sync'>;
  readonly collections: Pick<Collections, 'invalidate'>;
  readonly pushes: Pick<PushServices, 'controller'>;
  readonly notify: () => void;
}

/** Whoever reads a hundred notices on another phone has them read here a few times. */
const inboxPauseMs = 2000;

/** Applies the events of the signed-in account. Pages read again when one of its counters rises. */
export class AccountNews {
  private readonly _hub: Surroundings;
  private _accountEvents = 0;
  private _messages = 0;
  private _inbox = 0;
  private readonly _inboxNews: Throttle;
  private readonly _badgeNews: Throttle;

  constructor(hub: Surroundings, clock: Clock) {
    this._hub = hub;
    this._inboxNews = new Throttle(clock, inboxPauseMs, () => this._tellOfInbox());
    this._badgeNews = new Throttle(clock, inboxPauseMs, () => hub.pushes.controller?.refreshBadge());
  }

  /** Rises with everything that an account page shows; 0 again for another account. */
  get accountEvents(): number {
    return this._accountEvents;
  }

  /** Rises with every message of the support. */
  get messages(): number {
    return this._messages;
  }

  /** Rises when the notifications should be read again. */
  get inbox(): number {
    return this._inbox;
  }

  apply(kind: AccountEventKind): void {
    const { auth, cart, favorites, history, collections, notify } = this._hub;
    if (isShownInAccount(kind)) this._accountEvents++;
    switch (kind) {
      case 'cart.updated':
        cart.invalidate();
        return;
      case 'favorites.updated':
        favorites.invalidate();
        return;
      case 'history.updated':
        void history.sync();
        return;
      case 'notification.read':
        this._badgeNews.request();
        this.refreshInbox();
        return;
      case 'ticket.updated':
      case 'message.created':
        this._messages++;
        notify();
        return;
      case 'account.invalidated':
        this.refreshInbox();
        collections.invalidate();
        break;
      case 'profile.updated':
      case 'order.updated':
      case 'notification.created':
        break;
      default:
        unreachable(kind);
    }
    auth.accountInvalidated(kind); // tells the hub's listeners, too
  }

  /** Has the notifications read again, where the account has some. */
  refreshInbox(): void {
    this._inboxNews.request();
  }

  /** Reads a page of the notifications, such as "/account/notifications?limit=30". */
  readInbox(path: string): Promise<JsonObject> {
    const { auth, pushes } = this._hub;
    const read = () => auth.request('GET', path);
    return pushes.controller?.observeInbox(read) ?? read();
  }

  /** Another account begins. */
  reset(): void {
    this._accountEvents = 0;
  }

  private _tellOfInbox(): void {
    const { auth, bootstrap, notify } = this._hub;
    if (!auth.hasAccount || !bootstrap.capability('account_notifications')) return;
    this._inbox++;
    notify();
  }
}
