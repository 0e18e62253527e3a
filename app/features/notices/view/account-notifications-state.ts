import type { AppState } from '../../../app-state/app-state.ts';
import { delay, systemClock } from '../../../base/clock.ts';
import { FormatError } from '../../../base/errors.ts';
import { intValue, isInteger, type JsonObject, objectList, textForm } from '../../../base/json.ts';
import { type ListedPage, ShopList } from '../../../data/shop-list.ts';
import { noticeNumber } from '../notice-number.ts';
import { recoverOrderNotices } from '../recover-order-notices.ts';
import { noticeTraits } from './notice-kinds.ts';

/** Opens the page of an order; ends when the shopper has left it. */
export type OrderOpener = (orderId: string, session: string) => Promise<unknown>;

type Hub = Pick<
  AppState,
  'auth' | 'capability' | 'readInbox' | 'push' | 'accountEventRevision' | 'inboxRevision' | 'recovery'
>;

interface InboxPage extends ListedPage<JsonObject> {
  readonly unread: number;
}

/** Whoever has tapped a notification sees nothing come for so long at most, while its order is looked for. */
const leadingMs = 500;
/** After so long without news of what was marked as read, none will come. */
const newsMs = 1000;
const inboxPath = '/account/notifications?limit=30';

/** The notifications of whoever opened the page. For anybody else it neither loads nor shows anything. */
export class AccountNotificationsState extends ShopList<JsonObject, InboxPage> {
  private readonly _hub: Hub;
  private readonly _openPage: OrderOpener;
  private readonly _owner: string | undefined;
  /** What was marked as read here. */
  private readonly _readHere = new Set<string>();
  private _unreadCount = 0;
  /** The shopper has come for its order. */
  private _wantedEvent: string | undefined;
  private _leads = true;
  private readonly _marking = new Set<string>();
  private readonly _opening = new Set<number>();

  constructor(hub: Hub, openPage: OrderOpener, clock = systemClock) {
    super(clock);
    this._hub = hub;
    this._openPage = openPage;
    this._owner = hub.auth.hasAccount ? hub.auth.sessionIdentity : undefined;
  }

  /** With an event, its order opens at once. */
  start(eventId?: string): void {
    void this.load();
    if (eventId !== undefined) void this.openEvent(eventId);
  }

  get allowed(): boolean {
    return !this.disposed && this.isOwner && this._hub.capability('account_notifications');
  }

  /** The one who opened the page is still signed in. */
  get isOwner(): boolean {
    return this._owner !== undefined && this._hub.auth.sessionIdentity === this._owner;
  }

  /** Who came for an order may still be led there without seeing this page, or is there. */
  get leads(): boolean {
    return this._leads;
  }

  get unreadCount(): number {
    return this._unreadCount;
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

  /** Something has happened to the notifications. */
  readonly changed = (): void => void this.renew();

  /** Marks a notification as read, also when the shop is only back after the page has gone. */
  async read(item: JsonObject): Promise<void> {
    const eventId = textForm(item.event_id);
    if (!this.allowed || item.read === true || this._marking.has(eventId)) return;
    this._marking.add(eventId);
    this.notifyListeners();
    const { auth, recovery } = this._hub;
    let before = '';
    const mark = async () => {
      before = this.currentRevision;
      try {
        const body = { event_id: eventId };
        await auth.request('POST', '/account/notifications', { body });
      } catch (error) {
        if (this.allowed) this.fail('ثبت وضعیت خوانده‌شده انجام نشد.');
        throw error;
      }
    };
    const isMarked = await recovery
      .insist(mark, () => this.isOwner)
      .then(
        () => true,
        () => false,
      );
    if (isMarked && this.allowed) {
      this._wasRead(eventId);
      void this._hearOfIt(before);
    } else if (isMarked && this.isOwner) this._hub.push?.refreshBadge();
    this._marking.delete(eventId);
    this.notifyListeners();
  }

  async openOrder(item: JsonObject): Promise<void> {
    const orderId = intValue(item.order_id);
    if (!this.allowed || this._owner === undefined || orderId <= 0 || this._opening.has(orderId)) return;
    this._wantedEvent = undefined;
    this._opening.add(orderId);
    this.notifyListeners();
    void this.read(item);
    await this._openPage(String(orderId), this._owner);
    this._opening.delete(orderId);
    this.notifyListeners();
  }

  /** Opens the order that an event tells of, however late the shop is back, unless the shopper goes on by herself. */
  async openEvent(eventId: string): Promise<void> {
    this._wantedEvent = eventId;
    void delay(this.clock, leadingMs).then(() => this._opening.size === 0 && this._stopLeading());
    const isWanted = () => this.allowed && this._wantedEvent === eventId;
    const find = async () => {
      try {
        return await this._find(eventId, isWanted);
      } catch (error) {
        if (isWanted()) this.fail('باز کردن اعلان انجام نشد.');
        this._stopLeading();
        throw error;
      }
    };
    const item = await this._hub.recovery.insist(find, isWanted).catch(() => undefined);
    if (item) await this.openOrder(item);
    this._stopLeading();
  }

  protected get isWanted(): boolean {
    return this.allowed;
  }

  protected async readPage(before?: number): Promise<InboxPage> {
    const path = before === undefined ? inboxPath : `${inboxPath}&before=${before}`;
    const { items, unread_count: unread, next_before: next } = await this._hub.readInbox(path);
    if (!Array.isArray(items) || !isInteger(unread)) throw new FormatError('Invalid notification page');
    return { items: objectList(items).filter(isListable), unread, next: isInteger(next) ? next : undefined };
  }

  protected keyOf({ event_id: id }: JsonObject): string {
    return textForm(id);
  }

  protected explain(): string {
    return 'دریافت اعلان‌ها انجام نشد.';
  }

  protected override accept(page: InboxPage): void {
    super.accept(page);
    this._unreadCount = page.unread;
  }

  /** An answer that was under way may not know yet what was read. */
  protected override show(items: readonly JsonObject[]): void {
    super.show(items.map((item) => (this._readHere.has(this.keyOf(item)) ? { ...item, read: true } : item)));
  }

  private async _find(eventId: string, isCurrent: () => boolean): Promise<JsonObject | undefined> {
    let found: JsonObject | undefined;
    await recoverOrderNotices({
      clock: this.clock,
      isCurrent,
      eventIds: new Set([eventId]),
      readInbox: (path) => this._hub.readInbox(path),
      onItems: async ([item]) => {
        found = item;
      },
    });
    if (isCurrent()) this.fail(found ? undefined : 'این اعلان در صندوق حساب شما پیدا نشد.');
    return found;
  }

  private _stopLeading(): void {
    if (!this._leads) return;
    this._leads = false;
    this.notifyListeners();
  }

  private _wasRead(eventId: string): void {
    this._readHere.add(eventId);
    this._unreadCount = Math.max(0, this._unreadCount - 1);
    this.show(this.items);
  }

  /** The shop tells of what was read as it does of other news. When it does not, the list is read all the same. */
  private async _hearOfIt(before: string): Promise<void> {
    if (this.currentRevision === before) await delay(this.clock, newsMs);
    if (this.currentRevision === before) this.changed();
  }
}

function isListable(item: JsonObject): boolean {
  const { title, body, event_id: id } = item;
  const isKnown = noticeNumber(id) !== undefined && noticeTraits(item) !== undefined;
  return isKnown && typeof title === 'string' && typeof body === 'string';
}
