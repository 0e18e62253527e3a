import { control } from './held-taps.ts';

/**
 * Keeps the second tap of an impatient finger from what the first one has brought: a control that has come in the
 * place of the touched one stays as it is, unless it does the same.
 */
export function dropHastyTaps(page: HTMLElement): void {
  let touched: { readonly control: Element; readonly name: string; readonly place: DOMRect } | undefined;
  page.addEventListener(
    'click',
    (event) => {
      const { target, detail, clientX: x, clientY: y } = event;
      // Keys and programs press what they mean.
      if (detail === 0 || !(target instanceof Element)) return;
      // A label and what it stands for hear of the same tap.
      const pressed = target.closest('label') ?? target.closest(control);
      const name = pressed ? nameOf(pressed) : '';
      if (detail > 1 && touched && pressed && pressed !== touched.control && name !== touched.name) {
        const { left, right, top, bottom } = touched.place;
        if (x >= left && x <= right && y >= top && y <= bottom) {
          event.preventDefault();
          event.stopImmediatePropagation();
          return;
        }
      }
      touched = pressed ? { control: pressed, name, place: pressed.getBoundingClientRect() } : undefined;
    },
    { capture: true },
  );
}

function nameOf(pressed: Element): string {
  return pressed.getAttribute('aria-label') ?? pressed.textContent;
}
