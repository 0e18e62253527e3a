import { ChangeNotifier } from '../../../base/change-notifier.ts';

/** The products that the shopper has ticked; one set for all of the store's lists. */
export class ProductSelection extends ChangeNotifier {
  private _ids: ReadonlySet<number> = new Set();

  /** Another object after every change. */
  get ids(): ReadonlySet<number> {
    return this._ids;
  }

  get size(): number {
    return this._ids.size;
  }

  has(id: number): boolean {
    return this._ids.has(id);
  }

  toggle(id: number): void {
    const ids = new Set(this._ids);
    if (!ids.delete(id)) ids.add(id);
    this._take(ids);
  }

  add(ids: Iterable<number>): void {
    this._take(new Set([...this._ids, ...ids]));
  }

  clear(): void {
    this._take(new Set());
  }

  private _take(ids: ReadonlySet<number>): void {
    if (ids.size === 0 && this._ids.size === 0) return;
    this._ids = ids;
    this.notifyListeners();
  }
}
