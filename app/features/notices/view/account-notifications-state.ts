import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type Clock, delay, systemClock } from '../../../base/clock.ts';
import { FormatError } from '../../../base/errors.ts';
import { intValue, isInteger, type JsonObject, objectList, textForm } from '../../../base/json.ts';
import { olderThan } from '../../../base/older-than.ts';
import { orderKind } from '../../../data/live/event-kinds.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { recoverOrderNotices } from '../recover-order-notices.ts';

/** Opens the page of an order; ends when the shopper has left it. */
export type OrderOpener = (orderId: string, session: string) => Promise<unknown>;

type Hub = Pick<
  AppState,
  | 'auth'
  | 'capability'
  | 'readInbox'
  | 'push'
  | 'accountEventRevision'
  | 'inboxRevision'
  | 'addListener'
  | 'removeListener'
>;

/** After so long without news of what was marked as read, none will come. */
const newsMs = 1000;
const inboxPath = '/account/notifications?limit=30';

/** The notifications of whoever opened the page. For anybody else it neither loads nor shows anything. */
export class AccountNotificationsState extends ChangeNotifier {
  private readonly _hub: Hub;
  private readonly _openPage: OrderOpener;
  private readonly _clock: Clock;
  private readonly _owner: string | undefined;
  private _seen: string;
  private _items: readonly JsonObject[] = [];
  /** What was marked as read here. */
  private readonly _read = new Set<string>();
  private _nextBefore: number | undefined;
  private _unreadCount = 0;
  private _loading = false;
  private _isAsking = false;
  private _isOld = false;
  private _lacksMore = false;
  /** The shopper has come for its order, and the shop could not be asked for that. */
  private _missedEvent: string | undefined;
  private _lastLoad: Promise<void> = Promise.resolve();
  private _reloadPending = false;
  private _error: string | undefined;
  private readonly _marking = new Set<string>();
  private readonly _opening = new Set<number>();

  constructor(hub: Hub, openPage: OrderOpener, clock = systemClock) {
    super();
    this._hub = hub;
    this._openPage = openPage;
    this._clock = clock;
    this._owner = hub.auth.hasAccount ? hub.auth.sessionIdentity : undefined;
    this._seen = this.currentRevision;
  }

  /** Begins to listen and to load; with an event, its order opens at once. */
  start(eventId?: string): void {
    this._hub.addListener(this.changed);
    void this.load();
    if (eventId !== undefined) void this.openEvent(eventId);
  }

  override dispose(): void {
    this._hub.removeListener(this.changed);
    super.dispose();
  }

  get allowed(): boolean {
    return !this.disposed && this.isOwner && this._hub.capability('account_notifications');
  }

  /** The one who opened the page is still signed in. */
  get isOwner(): boolean {
    return this._owner !== undefined && this._hub.auth.sessionIdentity === this._owner;
  }

  get items(): readonly JsonObject[] {
    return this._items;
  }

  get hasMore(): boolean {
    return this._nextBefore !== undefined;
  }

  get unreadCount(): number {
    return this._unreadCount;
  }

  get loading(): boolean {
    return this._loading;
  }

  get error(): string | undefined {
    return this._error;
  }

  isMarking(item: JsonObject): boolean {
    return this._marking.has(textForm(item.event_id));
  }

  isOpening(item: JsonObject): boolean {
    return this._opening.has(intValue(item.order_id));
  }

  get currentRevision(): string {
    return `${this._hub.accountEventRevision} ${this._hub.inboxRevision}`;
  }

  readonly changed = (): void => {
    if (this.disposed) return;
    const revision = this.currentRevision;
    const isNew = revision !== this._seen;
    this._seen = revision;
    this.notifyListeners();
    if (isNew) void this.load();
  };

  get isCutOff(): boolean {
    return this._isOld || this._missedEvent !== undefined;
  }

  async heal(): Promise<void> {
    await this.load({ more: this._lacksMore, quietly: true });
    // That ends only when the shopper comes back from the order.
    if (!this._isOld && this._missedEvent !== undefined) void this.openEvent(this._missedEvent);
  }

  /**
   * Reads the first page, or the one after the last that is there. Ends when the page has come. `quietly` shows nothing
   * of it until it has worked.
   */
  async load({ more = false, quietly = false } = {}): Promise<void> {
    if (!this.allowed || (more && this._nextBefore === undefined)) return;
    if (!quietly) {
      this._loading = true;
      this._error = undefined;
      this.notifyListeners();
    }
    if (!this._isAsking) this._lastLoad = this._load(more);
    else if (more) return;
    else this._reloadPending = true;
    await this._lastLoad;
  }

  /** Marks a notification as read. */
  async read(item: JsonObject): Promise<void> {
    const eventId = textForm(item.event_id);
    if (!this.allowed || item.read === true || this._marking.has(eventId)) return;
    this._marking.add(eventId);
    this.notifyListeners();
    const { _seen: seen } = this;
    try {
      await this._hub.auth.request('POST', '/account/notifications', { body: { event_id: eventId } });
      if (this.allowed) await this._wasRead(item, seen);
      if (!this.allowed && this.isOwner) this._hub.push?.refreshBadge();
    } catch {
      if (this.allowed) this._error = 'ثبت وضعیت خوانده‌شده انجام نشد.';
    }
    this._marking.delete(eventId);
    this.notifyListeners();
  }

  async openOrder(item: JsonObject): Promise<void> {
    const orderId = intValue(item.order_id);
    if (!this.allowed || this._owner === undefined || orderId <= 0 || this._opening.has(orderId)) return;
    this._missedEvent = undefined;
    this._opening.add(orderId);
    this.notifyListeners();
    void this.read(item);
    await this._openPage(String(orderId), this._owner);
    this._opening.delete(orderId);
    this.notifyListeners();
  }

  /** Opens the order that an event tells of. */
  async openEvent(eventId: string): Promise<void> {
    let isFound = false;
    this._missedEvent = undefined;
    try {
      await recoverOrderNotices({
        clock: this._clock,
        isCurrent: () => this.allowed,
        eventIds: new Set([eventId]),
        readInbox: (path) => this._hub.readInbox(path),
        onItems: async ([item]) => {
          if (!this.allowed || !item) return;
          isFound = true;
          await this.openOrder(item);
        },
      });
      if (!isFound && this.allowed) this._fail('این اعلان در صندوق حساب شما پیدا نشد.');
    } catch (error) {
      if (isPassing(error)) this._missedEvent = eventId;
      if (this.allowed) this._fail('باز کردن اعلان انجام نشد.');
    }
  }

  /** Shows it at once. The page is read again, too, though only once: the shop tells of it as it does of other news. */
  private async _wasRead(item: JsonObject, seen: string): Promise<void> {
    this._read.add(textForm(item.event_id));
    this._items = this._items.map((known) => this._asRead(known));
    this._unreadCount = Math.max(0, this._unreadCount - 1);
    this.notifyListeners();
    if (this._seen === seen) await delay(this._clock, newsMs);
    await (this._seen === seen ? this.load({ quietly: true }) : this._lastLoad);
  }

  /** An answer that was under way may not know it yet. */
  private _asRead(item: JsonObject): JsonObject {
    return item.read !== true && this._read.has(textForm(item.event_id)) ? { ...item, read: true } : item;
  }

  private _fail(message: string): void {
    this._error = message;
    this.notifyListeners();
  }

  private async _load(more: boolean): Promise<void> {
    const { _error: shown } = this;
    this._isAsking = true;
    this._isOld = false;
    try {
      const page = await this._hub.readInbox(more ? `${inboxPath}&before=${this._nextBefore}` : inboxPath);
      if (this.allowed) this._take(page, more);
      if (this._error === shown) this._error = undefined; // what went wrong meanwhile is news
      this._lacksMore = false;
    } catch (error) {
      if (this.allowed) this._error = 'دریافت اعلان‌ها انجام نشد.';
      this._isOld = isPassing(error);
      this._lacksMore = more;
    }
    this._isAsking = false;
    this._loading = false;
    this.notifyListeners();
    if (!this._reloadPending || this.disposed) return;
    this._reloadPending = false;
    await this.load();
  }

  private _take({ items, unread_count: unread, next_before: next }: JsonObject, more: boolean): void {
    if (!Array.isArray(items) || !isInteger(unread)) throw new FormatError('Invalid notification page');
    const page = objectList(items)
      .filter(isListable)
      .map((item) => this._asRead(item));
    const older = more ? [] : olderThan(page, this._items, idOf);
    const listed = more ? [...this._items, ...page] : [...page, ...older];
    this._items = [...new Map(listed.map((item) => [idOf(item), item])).values()];
    if (older.length === 0) this._nextBefore = isInteger(next) ? next : undefined;
    this._unreadCount = unread;
  }
}

const idOf = ({ event_id: id }: JsonObject) => textForm(id);

function isListable({ kind, title, body, event_id: id }: JsonObject): boolean {
  const isNamed = typeof id === 'string' && /^wp-panel:[1-9][0-9]*$/.test(id);
  return isNamed && kind === orderKind && typeof title === 'string' && typeof body === 'string';
}
