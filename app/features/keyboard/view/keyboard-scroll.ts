import { ScrollPosition } from '../../../toolkit/lists/scroll-position.ts';

const step = 56;
const durationMs = 100;

/** Scrolls what the shopper looks at: the list that holds the focus, else the one in the middle of the screen. */
export class KeyboardScroll {
  private _detach: (() => void) | undefined;

  /** False when there is nothing to scroll; at the end of a list the key is used up and nothing moves. */
  move(direction: 1 | -1): boolean {
    const scroller = scrollerOfFocus() ?? scrollerAtCentre();
    if (!scroller) return false;
    // A key that is held moves on from where the last step has come to.
    this.dispose();
    const position = new ScrollPosition('vertical', scroller.scrollTop);
    const detach = position.attach(scroller);
    this._detach = detach;
    void position.animateTo(position.offset + direction * step, durationMs).then(detach);
    return true;
  }

  dispose(): void {
    this._detach?.();
    this._detach = undefined;
  }
}

function scrollerOfFocus(): HTMLElement | undefined {
  for (let element = document.activeElement; element; element = element.parentElement) {
    if (!(element instanceof HTMLElement) || !scrolls(element)) continue;
    const isRow = element.scrollWidth > element.clientWidth && !hasMore(element);
    return isRow ? undefined : element;
  }
  return undefined;
}

/** The innermost one, when several lie within each other. */
function scrollerAtCentre(): HTMLElement | undefined {
  let element = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  while (element && !(element instanceof HTMLElement && scrolls(element) && hasMore(element))) {
    element = element.parentElement;
  }
  return element ?? undefined;
}

function scrolls(element: HTMLElement): boolean {
  return /auto|scroll/.test(getComputedStyle(element).overflowY);
}

function hasMore({ scrollHeight, clientHeight }: HTMLElement): boolean {
  return scrollHeight > clientHeight;
}
