import { afterFrame } from '../frames.ts';

/**
 * Keeps the focus from getting lost when its control goes away with what it did, such as the cross on a filter: the
 * nearest control that is left gets it. Returns the function that ends it.
 */
export function catchFocus(pages: HTMLElement): () => void {
  // A finger needs no focus. Screen readers press without one.
  let usesPointer = false;
  let callOff: () => void = () => undefined;
  const onKeyDown = () => {
    usesPointer = false;
  };
  const onPointerDown = () => {
    usesPointer = true;
  };
  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (usesPointer || relatedTarget || !(target instanceof Element)) return;
    if (target.matches(':disabled')) giveBackTo(target as HTMLElement);
    const around = ancestors(target, pages);
    const after = entryAfter(target, around);
    const give = () => {
      const isThere = target.checkVisibility() && !target.closest('[inert]');
      if (isThere || document.activeElement !== document.body) return;
      nearestControl(around, target.isConnected ? target : after)?.focus({ preventScroll: true });
    };
    // What is lost now counts, not what was lost a moment ago.
    callOff();
    // Views that know a better place are asked after the next frame.
    callOff = afterFrame(() => {
      callOff = afterFrame(give);
    });
  };
  pages.addEventListener('keydown', onKeyDown, true);
  pages.addEventListener('pointerdown', onPointerDown, true);
  pages.addEventListener('focusout', onFocusOut);
  return () => {
    callOff();
    pages.removeEventListener('keydown', onKeyDown, true);
    pages.removeEventListener('pointerdown', onPointerDown, true);
    pages.removeEventListener('focusout', onFocusOut);
  };
}

/** A control that is locked while the application works has the focus again afterwards, if nobody else has it. */
function giveBackTo(control: HTMLElement): void {
  const lock = new MutationObserver(() => {
    if (control.matches(':disabled')) return;
    lock.disconnect();
    if (document.activeElement === document.body) control.focus({ preventScroll: true });
  });
  lock.observe(control, { attributeFilter: ['disabled'] });
}

/** From the inside out. */
function ancestors(element: Element, end: Element): readonly Element[] {
  const found: Element[] = [];
  for (let at = element.parentElement; at && at !== end; at = at.parentElement) found.push(at);
  return [...found, end];
}

/** What follows in the same list; the entry itself may be gone before anybody is led on. */
function entryAfter(target: Element, around: readonly Element[]): Element | null {
  const list = around.findIndex((element) => element.matches('[role=list]'));
  return list < 0 ? null : (around[list - 1] ?? target).nextElementSibling;
}

/**
 * Nobody is led into a message: it belongs to no page, and may be gone at once. Nor into a bar above the pages while one
 * of them is on its way: the next key would press what is offered there. Nor onto the link past the lists, which is only
 * seen by who comes to it.
 */
const outOfReach = '[inert], [data-key=zv-toast-surface], [data-banner], [data-part=bar-link]';

/** Of a list the first control from `place` on: whoever removes an entry in its middle goes on there. */
function nearestControl(around: readonly Element[], place: Element | null): HTMLElement | undefined {
  for (const element of around) {
    if (!element.isConnected) continue;
    const following = place?.isConnected && element.matches('[role=list]') ? place : undefined;
    let first: HTMLElement | undefined;
    for (const control of element.querySelectorAll<HTMLElement>('button:enabled, a[href]')) {
      if (control.tabIndex < 0 || control.closest(outOfReach) || !control.checkVisibility()) continue;
      if (!following || following.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING)
        return control;
      first ??= control;
    }
    if (first) return first;
  }
  return undefined;
}
