/** What the hand does before it holds still enough for a click. */
const slack = 6;

/**
 * Lets a mouse drag sideways what a finger scrolls by itself; gives the way to stop. A drag is no click.
 * `onEnd` is told when the mouse lets go.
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
      hasMoved ||= Math.abs(way) > slack;
      if (!hasMoved) return;
      // Snapping would hold it back.
      element.style.scrollSnapType = 'none';
      element.scrollLeft = from - way;
    };
    const end = () => {
      drag?.abort();
      if (!hasMoved) return;
      element.style.scrollSnapType = '';
      swallowClick();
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

/** The click that follows at once, if there is one, means nothing. */
function swallowClick(): void {
  const swallow = (event: Event) => event.stopPropagation();
  window.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => window.removeEventListener('click', swallow, { capture: true }));
}
