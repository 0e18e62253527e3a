import { olderThan } from '../base/older-than.ts';
import { isPassing } from './shop-failures.ts';
import { ShopReading } from './shop-reading.ts';

/** One page of a list, as the shop tells it. */
export interface ListedPage<Item> {
  readonly items: readonly Item[];
  /** Names the page after it; none after the last. */
  readonly next: number | undefined;
  /** The shop could not tell it: this is what it said earlier. */
  readonly cached?: boolean;
  /** It may tell it later. */
  readonly isCutOff?: boolean;
}

/**
 * Paginated list. Revalidating brings the first page anew and leaves the shopper at her place, as long as that makes no
 * gap; when she loads it herself, the list begins anew.
 */
export abstract class ShopList<
  Item,
  Page extends ListedPage<Item> = ListedPage<Item>,
> extends ShopReading<Page> {
  private _items: readonly Item[] = [];
  private _cached = false;
  private _next: number | undefined;
  private _isLoadingMore = false;
  /** The next first page takes the place of everything. */
  private _beginsAnew = true;
  /**
   * Pages that are missing or came from the phone, because the shop was out of reach or busy. The first has no number.
   * A list that begins anew has a new set: whatever was asked before does not belong to it.
   */
  private _old = new Set<number | undefined>();

  /** Asks the shop for a page: the first one when none is named. */
  protected abstract readPage(page: number | undefined): Promise<Page>;

  /** What tells an item from all others; nothing for one that has no name. */
  protected abstract keyOf(item: Item): string;

  get items(): readonly Item[] {
    return this._items;
  }

  /** The list is what the shop said earlier. */
  get cached(): boolean {
    return this._cached;
  }

  get hasMore(): boolean {
    return this._next !== undefined;
  }

  /** The shopper waits for the next page. */
  get loadingMore(): boolean {
    return this._isLoadingMore;
  }

  override get isCutOff(): boolean {
    return super.isCutOff || this._old.size > 0;
  }

  /** Reads the list anew, or with `more` the page after the last that is there. */
  override async load({ more = false } = {}): Promise<void> {
    if (!more) {
      this._beginsAnew = true;
      return super.load();
    }
    if (this._next === undefined || this.loading || this.loadingMore) return;
    this._isLoadingMore = true;
    this.fail(undefined);
    await this._readLater(this._next);
  }

  /** Reads the first page, then those after it that are missing or came from the phone. */
  override async heal(): Promise<void> {
    await super.heal();
    for (const page of [...this._old]) {
      if (super.isCutOff) return;
      if (page !== undefined && this._old.has(page)) await this._readLater(page);
    }
  }

  /** Shows what the phone remembers until the shop tells more. */
  recall(items: readonly Item[]): void {
    if (items.length === 0) return;
    this._cached = true;
    this._beginsAnew = true;
    this.show(items);
    this.notifyListeners();
  }

  protected override startOver(): void {
    super.startOver();
    this._beginAnew();
    this._items = [];
  }

  /** Shows these items from now on. */
  protected show(items: readonly Item[]): void {
    // What comes twice has moved on from one page to the next: it keeps its place and shows its news.
    this._items = [...new Map(items.map((item) => [this._nameOf(item), item])).values()];
  }

  /** Takes what a page tells besides its items. */
  protected accept({ cached = false }: Page): void {
    this._cached = cached;
  }

  protected override ask(): Promise<Page> {
    return this.readPage(undefined);
  }

  protected override take(page: Page): void {
    const older =
      this._beginsAnew || page.next === undefined
        ? undefined
        : olderThan(page.items, this._items, this._nameOf);
    if (!older) this._beginAnew();
    this._beginsAnew = false;
    this._mark(undefined, page);
    this.accept(page);
    this.show([...page.items, ...(older ?? [])]);
    if (!older?.length) this._next = page.next;
  }

  private _beginAnew(): void {
    if (this._old.size > 0) this.fail(undefined); // what was said of them no longer matters
    this._old = new Set();
    this._next = undefined;
    this._isLoadingMore = false;
  }

  private _mark(page: number | undefined, { isCutOff = false }: Pick<Page, 'isCutOff'>): void {
    if (isCutOff) this._old.add(page);
    else this._old.delete(page);
  }

  /** Shows a page in the middle. What the phone did not know of it may lie before what it did. */
  private _showAgain(page: readonly Item[]): void {
    const names = new Set(page.map(this._nameOf));
    const isOnPage = (item: Item) => names.has(this._nameOf(item));
    const others = this._items.filter((item) => !isOnPage(item));
    const place = this._items.findIndex(isOnPage);
    this.show(others.toSpliced(place < 0 ? others.length : place, 0, ...page));
  }

  /** An item without a name is only itself. */
  private readonly _nameOf = (item: Item): unknown => this.keyOf(item) || item;

  private async _readLater(page: number): Promise<void> {
    const { _old: old } = this;
    let failure: string | undefined;
    try {
      const answer = await this.readPage(page);
      if (old !== this._old || !this.isWanted) return;
      const { _cached: wasCached } = this;
      this._mark(page, answer);
      this.accept(answer);
      this._cached ||= wasCached;
      if (page === this._next) {
        this.show([...this._items, ...answer.items]);
        this._next = answer.next;
      } else this._showAgain(answer.items);
    } catch (error) {
      if (old !== this._old || !this.isWanted) return;
      this._mark(page, { isCutOff: isPassing(error) });
      failure = this.explain(error);
    }
    this._isLoadingMore = false;
    this.fail(failure);
  }
}
