import { ChangeNotifier, type Listenable } from '../../base/change-notifier.ts';

/** Where a view stands, which may be hidden for a while. */
interface Place extends Listenable {
  readonly offstage: boolean;
}

/** Registry of the products that are visible, outside the cart. Notifies whenever one may have come into view. */
export class ProductsInSight extends ChangeNotifier {
  /** Leaves out what lies beyond the screen, once the page can tell: lists build more than they show. */
  onScreen = (ids: readonly number[]): readonly number[] => ids;
  private readonly _views = new Set<readonly [number, Place]>();
  private readonly _look = () => this.notifyListeners();

  get ids(): ReadonlySet<number> {
    const ids = [...this._views].flatMap(([id, place]) => (place.offstage ? [] : [id]));
    return new Set(this.onScreen(ids));
  }

  /** A view shows the product until the returned function is called. */
  show(id: number, place: Place): () => void {
    const view = [id, place] as const;
    this._views.add(view);
    place.addListener(this._look);
    this._look();
    return () => {
      this._views.delete(view);
      place.removeListener(this._look);
    };
  }
}
