import { ChangeNotifier, type Listenable } from '../../base/change-notifier.ts';

/** Where a view stands, which may be hidden for a while. */
interface Place extends Listenable {
  readonly offstage: boolean;
}

/** The products whose price or stock the shopper can see, outside the cart. Gives notice whenever one may have come. */
export class ProductsInSight extends ChangeNotifier {
  private readonly _views = new Map<object, readonly [number, Place]>();
  private readonly _look = () => this.notifyListeners();

  get ids(): ReadonlySet<number> {
    return new Set([...this._views.values()].flatMap(([id, place]) => (place.offstage ? [] : [id])));
  }

  /** A view shows the product until the returned function is called. */
  show(id: number, place: Place): () => void {
    const view = {};
    this._views.set(view, [id, place]);
    place.addListener(this._look);
    this._look();
    return () => {
      this._views.delete(view);
      place.removeListener(this._look);
    };
  }
}
