import { swallowClick } from './swallow-click.ts';

/** What the hand does before it holds still enough for a click. */
const slack = 6;

/**
 * Drag to scroll, sideways, for a mouse. A drag is no click. `onEnd` is told when the mouse lets go. Returns the
 * function that stops it.
 */
export function dragByMouse(element: HTMLElement, onEnd?: () => void): () => void {
  let drag: AbortController | undefined;
  const start = (down: PointerEvent) => {
    drag?.abort();
    if (down.pointerType !== 'mouse' || down.button !== 0) return;
    const { signal } = (drag = new AbortController());
    const from = element.scrollLeft;
    let hasMoved = false;
    const move = ({ clientX }: PointerEvent) => {
      const way = clientX - down.clientX;
      if (!hasMoved) {
        if (Math.abs(way) <= slack) return;
        hasMoved = true;
        swallowClick();
      }
      // Snapping would hold it back.
      element.style.scrollSnapType = 'none';
      element.scrollLeft = from - way;
    };
    const end = () => {
      drag?.abort();
      if (!hasMoved) return;
      element.style.scrollSnapType = '';
      onEnd?.();
    };
    window.addEventListener('pointermove', move, { signal });
    window.addEventListener('pointerup', end, { signal });
    window.addEventListener('pointercancel', end, { signal });
  };
  element.addEventListener('pointerdown', start);
  return () => {
    element.removeEventListener('pointerdown', start);
    drag?.abort();
  };
}
