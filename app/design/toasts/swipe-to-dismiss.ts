/** Points a second. */
const fastEnough = 140;
/** How far a finger goes before it means to throw. */
const slop = 18;
/** The speed at the end is that of the last moment. */
const trailMs = 100;

/** Swipe to dismiss, to either side. A finger that lets go slowly leaves the element where it was. */
export function swipeToDismiss(element: HTMLElement, thrown: () => void): () => void {
  let trail: readonly { readonly x: number; readonly at: number }[] = [];
  let from: number | undefined;

  const start = ({ isPrimary, button, clientX: x, timeStamp: at }: PointerEvent) => {
    if (!isPrimary || button !== 0) return;
    from = x;
    trail = [{ x, at }];
  };
  const move = ({ isPrimary, pointerId, clientX: x, timeStamp: at }: PointerEvent) => {
    if (!isPrimary || from === undefined) return;
    trail = [...trail.filter((point) => at - point.at <= trailMs), { x, at }];
    if (!element.hasPointerCapture(pointerId)) {
      if (Math.abs(x - from) < slop) return;
      // From here on the buttons below no longer take it for a press.
      element.setPointerCapture(pointerId);
    }
    element.style.translate = `${x - from}px`;
  };
  const end = ({ type, clientX: x, timeStamp: at }: PointerEvent) => {
    const first = trail.find((point) => at - point.at <= trailMs);
    const speed = first && at > first.at ? (Math.abs(x - first.x) / (at - first.at)) * 1000 : 0;
    const isDrag = element.style.translate !== '';
    from = undefined;
    if (!isDrag) return;
    if (type === 'pointerup' && speed > fastEnough) thrown();
    else element.style.translate = '';
  };

  const stop = new AbortController();
  element.addEventListener('pointerdown', start, { signal: stop.signal });
  element.addEventListener('pointermove', move, { signal: stop.signal });
  element.addEventListener('pointerup', end, { signal: stop.signal });
  element.addEventListener('pointercancel', end, { signal: stop.signal });
  return () => stop.abort();
}
