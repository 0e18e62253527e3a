import { ValueNotifier } from '../../base/change-notifier.ts';
import type { ListPosition } from '../../toolkit/lists/list-position.ts';

/**
 * Scroll restoration of a list of products: who comes back from a product page finds the tile of the product that she saw
 * last in sight, wherever that stands in the list by now.
 */
export class CatalogReturn {
  /** The product whose tile lights up for a moment. */
  readonly highlight = new ValueNotifier<number | undefined>(undefined);
  private readonly _list: ListPosition;
  private _target: number | undefined;
  /** The product to whose tile the focus was led. */
  private _led: number | undefined;

  /** The keys of the list are the ids of its products. */
  constructor(list: ListPosition) {
    this._list = list;
  }

  /** The product page now shows this product. */
  follow(id: number): void {
    if (this._target === undefined) this.highlight.value = undefined;
    this._target = id;
    this._led = undefined;
  }

  /** Where on the screen the tile is, once the list has been moved to show it; nothing when it is not in the list. */
  bounds(): DOMRect | undefined {
    this._reveal();
    return this._target === undefined ? undefined : this._list.rectOf(this._target);
  }

  /** The product page is gone. With `highlight` the tile shows where the shopper is. */
  returned(highlight: boolean): void {
    this._reveal();
    const id = this._target;
    this._target = undefined;
    if (highlight && id !== undefined && this._list.rectOf(id)) this.highlight.value = id;
  }

  private _reveal(): void {
    const id = this._target;
    if (id === undefined) return;
    this._list.scrollToKey(id, { align: 'center', unlessVisible: true });
    if (this._led !== id) void import('./lead-focus.ts').then(({ leadFocus }) => leadFocus(this._list, id));
    this._led = id;
  }
}
