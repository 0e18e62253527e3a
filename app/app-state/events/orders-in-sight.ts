import { ChangeNotifier } from '../../base/change-notifier.ts';

/** The orders that the shopper is placing or paying: she reads there what happens to them. */
export class OrdersInSight extends ChangeNotifier {
  private _ids: readonly number[] = [];

  has(orderId: number): boolean {
    return this._ids.includes(orderId);
  }

  /** A page about an order comes into sight. Gives the way to end that. */
  show(orderId: number): () => void {
    this._ids = [...this._ids, orderId];
    this.notifyListeners();
    return () => {
      this._ids = this._ids.toSpliced(this._ids.indexOf(orderId), 1);
    };
  }
}
