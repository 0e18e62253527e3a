/** Half of a control: whoever tapped on its middle looks at all of it. */
const reach = 24;
/** As high is a message with a button, which the present one may become. */
const fullHeight = 98;

let last: Pick<MouseEvent, 'clientX' | 'clientY'> | undefined;

/** Notes where the shopper taps, so that no message comes up over what was just touched. */
export function noteTaps(): void {
  const note = ({ clientX, clientY }: MouseEvent) => {
    last = { clientX, clientY };
  };
  window.addEventListener('click', note, { capture: true });
}

/** Whether the card lies over a control that was tapped last, or would once it has grown. */
export function coversLastTap(card: HTMLElement): boolean {
  if (!last) return false;
  const { top, height } = card.getBoundingClientRect();
  const { clientX: x, clientY: y } = last;
  if (y < top - reach || y > top + Math.max(height, fullHeight) + reach) return false;
  // A menu has gone with its tap, and what took its place was not touched.
  return document.elementsFromPoint(x, y).some((part) => part.matches('button') && !card.contains(part));
}
