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

/** Whether a card between `top` and `bottom` covers where the keys have led. */
export function focusWithin(card: HTMLElement, span: Span): boolean {
  const focused = focusedByKeys(card);
  return focused !== undefined && overlap(focused, span);
}

/** Where the control stands that the shopper is at, if a message between `top` and `bottom` would cover it. */
export function touchedWithin(card: HTMLElement, span: Span): Span | undefined {
  const touched = focusedByKeys(card) ?? touchedControl(card);
  return touched && overlap(touched, span) ? touched : undefined;
}

function overlap(one: Span, other: Span): boolean {
  return one.top < other.bottom && one.bottom > other.top;
}

/** The browser marks the focus when keys have led it there. A whole page that has it can't be kept free. */
function focusedByKeys(card: HTMLElement): Span | undefined {
  const { activeElement: focused } = document;
  if (!focused?.matches(':focus-visible') || card.contains(focused)) return undefined;
  const place = focused.getBoundingClientRect();
  return place.height < innerHeight / 2 ? place : undefined;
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
