import { ChangeNotifier } from '../../base/change-notifier.ts';

/** Registry of the orders that the shopper is placing or paying: their page tells her what happens, so no notice does. */
export class OrdersInSight extends ChangeNotifier {
  private _ids: readonly number[] = [];

  has(orderId: number): boolean {
    return this._ids.includes(orderId);
  }

  /** A page about an order comes into sight. Returns the function that ends that. */
  show(orderId: number): () => void {
    this._ids = [...this._ids, orderId];
    this.notifyListeners();
    return () => {
      this._ids = this._ids.toSpliced(this._ids.indexOf(orderId), 1);
    };
  }
}
