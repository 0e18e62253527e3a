/*
 * Holds the inbox as a ShopList of notices, and adds the unread count and the marking and opening
 * of single ones. Pages come in through readPage and are taken over in accept. An event is looked
 * up by recoverOrderNotices, whose find goes through openOrder, and that in turn starts read. The
 * owner is fixed at construction, and the permission is asked again after waiting, because the
 * session can change or the page can go in the meantime.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import { type Clock, systemClock } from '../../../base/clock.ts';
import { FormatError } from '../../../base/errors.ts';
import { isInteger } from '../../../base/json.ts';
import { type ListedPage, ShopList } from '../../../data/shop-list.ts';
import { Notice } from '../notice.ts';
import { noticeNumber } from '../notice-number.ts';
import { recoverOrderNotices } from '../recover-order-notices.ts';

/** Opens the page of an order; ends when the shopper has left it. */
export type OrderOpener = (orderId: string, session: string) => Promise<unknown>;

type Hub = Pick<AppState, 'auth' | 'capability' | 'readInbox' | 'push'>;

/**
 * The unread figure is the shop's for the whole inbox, so it can exceed the number of notices
 * loaded.
 */
interface InboxPage extends ListedPage<Notice> {
  readonly unread: number;
}

const inboxPath = '/account/notifications?limit=30';

/** Paginated inbox of the session that opened the page; for any other it neither loads nor shows anything. */
export class AccountNotificationsState extends ShopList<Notice, InboxPage> {
  private readonly _hub: Hub;
  private readonly _openPage: OrderOpener;
  private readonly _clock: Clock;
  private readonly _owner: string | undefined;
  private _unreadCount = 0;
  /**
   * Event ids with a post under way; the set below holds order ids, which several notices can
   * share.
   */
  private readonly _marking = new Set<string>();
  private readonly _opening = new Set<number>();

  constructor(hub: Hub, openPage: OrderOpener, clock = systemClock) {
    super();
    this._clock = clock;
    this._hub = hub;
    this._openPage = openPage;
    this._owner = hub.auth.hasAccount ? hub.auth.sessionIdentity : undefined;
  }

  get allowed(): boolean {
    return !this.disposed && this.isOwner && this._hub.capability('account_notifications');
  }

  /** The one who opened the page is still signed in. */
  get isOwner(): boolean {
    // Without the first check, a page opened with no account would match a missing session,
    // undefined being equal to undefined.
    return this._owner !== undefined && this._hub.auth.sessionIdentity === this._owner;
  }

  get unreadCount(): number {
    return this._unreadCount;
  }

  isMarking({ eventId }: Notice): boolean {
    return this._marking.has(eventId);
  }

  isOpening({ orderId }: Notice): boolean {
    return this._opening.has(orderId);
  }

  /** Marks a notification as read. */
  async read(notice: Notice): Promise<void> {
    const { eventId, isRead } = notice;
    if (!this.allowed || isRead || this._marking.has(eventId)) return;
    // Entered before the first await, so a second tap in the same moment is turned away.
    this._marking.add(eventId);
    this.notifyListeners();
    try {
      await this._hub.auth.request('POST', '/account/notifications', { body: { event_id: eventId } });
      if (this.allowed) {
        // The renewal comes first and brings the shop's count; the change below then also holds if
        // the page read again still says unread. When the page is gone but its owner is still
        // signed in, only the badge is refreshed.
        await this.renew();
        // It may stand on a page that was not read again.
        this.show(this.items.map((item) => (item.eventId === eventId ? item.asRead() : item)));
      } else if (this.isOwner) this._hub.push?.refreshBadge();
    } catch {
      if (this.allowed) this.fail('ثبت وضعیت خوانده‌شده انجام نشد.');
    }
    this._marking.delete(eventId);
    this.notifyListeners();
  }

  /** Opens the order that a notification tells of, and marks it as read. */
  async openOrder(notice: Notice): Promise<void> {
    const { orderId } = notice;
    // A notification that names no order has the id 0 and opens nothing.
    if (!this.allowed || this._owner === undefined || orderId <= 0 || this._opening.has(orderId)) return;
    this._opening.add(orderId);
    this.notifyListeners();
    // Not awaited, so the order opens without waiting for the post; read reports its own failure.
    void this.read(notice);
    await this._openPage(String(orderId), this._owner);
    this._opening.delete(orderId);
    this.notifyListeners();
  }

  /** Looks an event up, and opens its order. */
  async openEvent(eventId: string): Promise<void> {
    // The recovery ends in the same quiet way whether the event was found, missing or no longer
    // wanted, so the find is noted here.
    let isFound = false;
    try {
      await recoverOrderNotices({
        clock: this._clock,
        isCurrent: () => this.allowed,
        eventIds: new Set([eventId]),
        readInbox: (path) => this._hub.readInbox(path),
        onItems: async ([notice]) => {
          if (!notice) return;
          isFound = true;
          await this.openOrder(notice);
        },
      });
      if (!isFound && this.allowed) this.fail('این اعلان در صندوق حساب شما پیدا نشد.');
    } catch {
      if (this.allowed) this.fail('باز کردن اعلان انجام نشد.');
    }
  }

  protected get isWanted(): boolean {
    return this.allowed;
  }

  protected async readPage(before?: number): Promise<InboxPage> {
    const path = before === undefined ? inboxPath : `${inboxPath}&before=${before}`;
    const { items, unread_count: unread, next_before: next } = await this._hub.readInbox(path);
    // Thrown before anything is taken over, so the list and count stay as they were. A single
    // unlistable item is merely left out.
    if (!Array.isArray(items) || !isInteger(unread)) throw new FormatError('Invalid notification page');
    return {
      items: Notice.listOf(items).filter(isListable),
      unread,
      next: isInteger(next) ? next : undefined,
    };
  }

  protected keyOf({ eventId }: Notice): string {
    return eventId;
  }

  protected explain(): string {
    return 'دریافت اعلان‌ها انجام نشد.';
  }

  protected override accept(page: InboxPage): void {
    super.accept(page);
    // Changes only with an accepted page; marking a notice doesn't count down here.
    this._unreadCount = page.unread;
  }
}

/**
 * Checks that title and body are texts, so empty ones pass. An id of 20 digits is listed too,
 * though the lookup by event takes 16 at most.
 */
function isListable({ eventId, isOfOrder, title, body }: Notice): boolean {
  return isOfOrder && title !== undefined && body !== undefined && noticeNumber(eventId) !== undefined;
}
