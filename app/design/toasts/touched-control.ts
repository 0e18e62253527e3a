const controls = 'button, input, textarea';
/** Half of a control: whoever tapped on its middle looks at all of it. */
const reach = 24;

interface Span {
  readonly top: number;
  readonly bottom: number;
}

let lastTap: Pick<MouseEvent, 'clientX' | 'clientY'> | undefined;

/** Notes where the shopper taps, so that no message lies over what was just touched. */
export function noteTaps(): void {
  const note = ({ clientX, clientY, target }: MouseEvent) => {
    // Where a message was answered the next one may come.
    const isAnswer = target instanceof Element && target.closest('[data-key=zv-toast-surface]') !== null;
    lastTap = isAnswer ? undefined : { clientX, clientY };
  };
  window.addEventListener('click', note, { capture: true });
}

/** Where the control stands that the shopper is at, if a message between `top` and `bottom` would cover it. */
export function touchedWithin(card: HTMLElement, { top, bottom }: Span): Span | undefined {
  const touched = touchedControl(card);
  return touched && touched.top < bottom && touched.bottom > top ? touched : undefined;
}

function touchedControl(card: HTMLElement): Span | undefined {
  const { activeElement } = document;
  if (activeElement?.matches(controls) && !card.contains(activeElement)) {
    return activeElement.getBoundingClientRect();
  }
  if (!lastTap) return undefined;
  // What was tapped may have made room for another control, such as a button for a quantity. Where there is none any
  // more, as after a menu, nobody touches anything.
  const { clientX: x, clientY: y } = lastTap;
  const isThere = document
    .elementsFromPoint(x, y)
    .some((part) => part.matches(controls) && !card.contains(part));
  return isThere ? { top: y - reach, bottom: y + reach } : undefined;
}
