import { isSameSpot } from '../../toolkit/gestures/same-spot.ts';
import { control } from './held-taps.ts';

/**
 * A finger that comes back so soon has not seen what it has done. Its taps are not always counted: some web views
 * call each of them the first, others begin anew after the third.
 */
const blindMs = 300;

interface TouchedControl {
  readonly control: Element;
  readonly name: string;
  readonly place: DOMRect;
  readonly tap: MouseEvent;
}

/**
 * Keeps the second tap of an impatient finger from what the first one has brought: a control that has come in the
 * place of the touched one stays as it is, unless it does the same.
 */
export function dropHastyTaps(page: HTMLElement): void {
  let touched: TouchedControl | undefined;
  let last = Number.NEGATIVE_INFINITY;
  page.addEventListener(
    'click',
    (event) => {
      const { target, detail, pointerType, timeStamp, clientX: x, clientY: y } = event;
      // Keys and programs press what they mean.
      if (detail === 0 || !(target instanceof Element)) return;
      const isHasty = detail > 1 || (pointerType === 'touch' && timeStamp - last < blindMs);
      last = timeStamp;
      const pressed = pressedBy(target);
      const name = pressed ? nameOf(pressed) : '';
      if (isHasty && touched && pressed && pressed !== touched.control && name !== touched.name) {
        const { left, right, top, bottom } = touched.place;
        if (isSameSpot(event, touched.tap) && x >= left && x <= right && y >= top && y <= bottom) {
          event.preventDefault();
          event.stopImmediatePropagation();
          return;
        }
      }
      touched = pressed
        ? { control: pressed, name, place: pressed.getBoundingClientRect(), tap: event }
        : undefined;
    },
    { capture: true },
  );
}

/** Beside a dialog, a touch closes it. */
const pressable = `${control}, [data-part=scrim]`;

/** A label and what it stands for hear of the same tap; a button that lies in a field is one of its own. */
function pressedBy(target: Element): Element | null {
  const pressed = target.closest(pressable);
  const label = target.closest('label');
  return pressed && pressed !== label?.control && label?.contains(pressed) ? pressed : (label ?? pressed);
}

/** With what it is about: one «remove» follows the other when the first thing has gone. */
function nameOf(pressed: Element): string {
  const name = pressed.getAttribute('aria-label') ?? pressed.textContent;
  return `${name} ${pressed.getAttribute('aria-description')}`;
}
