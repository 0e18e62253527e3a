import { Generation } from '../base/generation.ts';
import { olderThan } from '../base/older-than.ts';
import { isPassing } from './passing-failure.ts';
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
 * A list that the shop tells page by page. News bring the first page anew and leave the shopper at her place, as long
 * as that makes no gap; when she asks for it herself, the list begins anew.
 */
export abstract class ShopList<
  Item,
  Page extends ListedPage<Item> = ListedPage<Item>,
> extends ShopReading<Page> {
  private _items: readonly Item[] = [];
  private _cached = false;
  /** What is shown was remembered as a whole, not read page by page. */
  private _isRecalled = false;
  private _nextPage: number | undefined;
  private readonly _nextReadings = new Generation();
  private _isReadingNext = false;
  private _isNextWanted = false;
  /** Why the page after those that are shown is missing, if that has failed last. */
  private _nextFailure: unknown;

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
    return this._nextPage !== undefined;
  }

  /** The shopper waits for the next page. */
  get loadingMore(): boolean {
    return this._isReadingNext && this._isNextWanted;
  }

  /** Reads the list anew, or with `more` the page after the last that is there. */
  override async load({ more = false } = {}): Promise<void> {
    if (!more) return super.load();
    if (!this.hasMore) return; // who nears the end of all that there is has asked for nothing
    this._isNextWanted = true;
    this.fail(undefined);
    await this._readNext();
  }

  /** After a failure: reads what has failed. */
  retry(): Promise<void> {
    return this.load({ more: this._lacksNext && this.hasMore });
  }

  override heal(): Promise<void> {
    return isPassing(this._nextFailure) ? this._readNext() : super.heal();
  }

  override dispose(): void {
    this._dropNext();
    super.dispose();
  }

  protected override startOver(): void {
    super.startOver();
    this._dropNext();
    this._nextPage = undefined;
    this._nextFailure = undefined;
    this._items = [];
  }

  /** Shows these items from now on. */
  protected show(items: readonly Item[]): void {
    // What comes twice has moved on from one page to the next: it keeps its place and shows its news.
    this._items = [...new Map(items.map((item) => [this.keyOf(item) || item, item])).values()];
  }

  /** Takes what a page tells besides its items. */
  protected accept({ cached = false, isCutOff = false }: Page): void {
    this._cached = cached;
    this._isRecalled = false;
    this.isOld ||= isCutOff;
    this.isCutOff = this.isOld || isPassing(this._nextFailure);
  }

  /** Shows what the phone remembers until the shop tells more. */
  protected recall(items: readonly Item[]): void {
    if (items.length === 0) return;
    this._cached = true;
    this._isRecalled = true;
    this.show(items);
    this.notifyListeners();
  }

  protected override ask(): Promise<Page> {
    this._nextFailure = undefined;
    return this.readPage(undefined);
  }

  protected override take(page: Page): void {
    const staysAtPlace = !this.isAwaited && !this._isRecalled && page.next !== undefined;
    const older = staysAtPlace
      ? olderThan(page.items, this._items, (item) => this.keyOf(item) || item)
      : undefined;
    if (!older) this._forgetNext();
    this.accept(page);
    this.show([...page.items, ...(older ?? [])]);
    if (!older?.length) this._nextPage = page.next;
  }

  private get _lacksNext(): boolean {
    return this._nextFailure !== undefined;
  }

  /** What has become of the next page no longer matters. */
  private _forgetNext(): void {
    this._dropNext();
    if (this._lacksNext) this.fail(undefined);
    this._nextFailure = undefined;
  }

  private async _readNext(): Promise<void> {
    const { _nextPage: next } = this;
    if (this._isReadingNext || next === undefined || !this.isWanted || this.disposed) return;
    const run = this._nextReadings.next();
    this._isReadingNext = true;
    this.notifyListeners();
    try {
      const page = await this.readPage(next);
      if (run.stale) return;
      this._nextFailure = undefined;
      if (this.isWanted) {
        const { cached } = this;
        this.accept(page);
        this._cached ||= cached;
        this.show([...this._items, ...page.items]);
        this._nextPage = page.next;
      }
      this._endNext(undefined);
    } catch (error) {
      if (run.stale) return;
      this.isCutOff = this.isOld || isPassing(error);
      this._nextFailure = error;
      this._endNext(this.isWanted ? this.explain(error) : undefined);
    }
  }

  private _endNext(error: string | undefined): void {
    this._dropNext();
    this.fail(error);
  }

  /** Whoever waited for the next page sees the list begin anew, or has it. */
  private _dropNext(): void {
    this._nextReadings.end();
    this._isReadingNext = false;
    this._isNextWanted = false;
  }
}
