import { control } from './held-taps.ts';

/**
 * The hit target of a press, as it was when the finger came down. Browsers hit-test again when it is lifted, and
 * click what may only just have come there.
 */
export class TouchedThing {
  /** It was on its way to where another line had been. */
  readonly wasMoving: boolean;
  private readonly _path: readonly EventTarget[];
  private readonly _product: string | undefined;

  constructor(press: PointerEvent) {
    this._path = press.composedPath();
    this._product = productOf(press.target);
    this.wasMoving = press.target instanceof Element && isMovingUp(press.target);
  }

  /**
   * What a click on `target` means: the innermost thing that lay under the finger from the beginning, as with a mouse.
   * Nothing, when the same tile has become that of another product.
   */
  under(target: Element): Element | undefined {
    if (productOf(target) !== this._product) return undefined;
    const thing = this._path.find((element) => element instanceof Element && element.contains(target));
    if (!(thing instanceof Element)) return undefined;
    // Within a control the finger may move.
    return thing.closest(control) === target.closest(control) && thing.closest(control) ? target : thing;
  }
}

/** The product of a tile, by which a tap knows that the list has handed the tile on to another one. */
export function productOf(target: EventTarget | null): string | undefined {
  const tile = target instanceof Element ? target.closest<HTMLElement>('[data-product]') : null;
  return tile?.dataset.product;
}

/** Whoever taps on a line that moves up was aiming at the one that was here when the finger set out. */
function isMovingUp(target: Element): boolean {
  const line = target.closest('[data-product]');
  if (!line) return false;
  const { top } = line.getBoundingClientRect();
  return Array.from(document.querySelectorAll('[data-leaving]')).some(
    (leaving) => leaving.getBoundingClientRect().top < top,
  );
}
