import { motionless } from '../lists/scroll-position.ts';

/** So much of the screen before is still to be seen. */
const kept = 0.125;

/** What has a use of its own for these keys, and for Space. */
const fields = 'input, select, textarea, :read-write, [role=slider], [role=listbox], [role=menu]';
const controls = 'button, summary, audio, video, [tabindex="0"]';
const openTab = '[aria-current=page], [aria-selected=true]';

/**
 * Page Down, Home, End and Space scroll what is in front, wherever the focus is: a browser alone scrolls only what lies
 * around that. Returns the function that ends it.
 */
export function scrollByKeys(): () => void {
  let clicked: EventTarget | null = null;
  const onPointerDown = (event: PointerEvent) => {
    clicked = event.target;
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { target, key, repeat } = event;
    if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey) return;
    if (!(target instanceof HTMLElement) || target.matches(fields)) return;
    const control = key === ' ' ? target.closest<HTMLElement>(controls) : null;
    // Whoever has clicked a tab has no reason to press it again.
    const isDone = control?.matches(openTab) && clicked instanceof Node && control.contains(clicked);
    if (control ? !isDone : scrollerAround(target)) return;
    const scroller = scrollerInFront();
    const top = scroller && placeFor(event, scroller);
    if (top === undefined) return;
    event.preventDefault();
    control?.blur(); // some browsers press it all the same when the key is let go
    // On a long way a list would grow under the movement, and end it.
    const isStep = key !== 'Home' && key !== 'End';
    scroller?.scrollTo({ top, behavior: isStep && !repeat && !motionless() ? 'smooth' : 'instant' });
  };
  window.addEventListener('pointerdown', onPointerDown, true);
  window.addEventListener('keydown', onKeyDown);
  return () => {
    window.removeEventListener('pointerdown', onPointerDown, true);
    window.removeEventListener('keydown', onKeyDown);
  };
}

/** Where the key leads to; nothing for one that does not scroll. */
function placeFor({ key, shiftKey }: KeyboardEvent, scroller: Element): number | undefined {
  const { scrollTop, scrollHeight, clientHeight } = scroller;
  const page = clientHeight * (1 - kept);
  if (key === ' ') return scrollTop + (shiftKey ? -page : page);
  if (shiftKey) return undefined;
  return { PageDown: scrollTop + page, PageUp: scrollTop - page, Home: 0, End: scrollHeight }[key];
}

/** What scrolls in the middle of the layer on top. */
function scrollerInFront(): Element | undefined {
  const top = [...document.querySelectorAll('[data-kind]:not([inert])')].at(-1);
  const { x, y, width, height } = (
    top?.querySelector('[data-part=surface]') ??
    top ??
    document.body
  ).getBoundingClientRect();
  return scrollerAround(document.elementFromPoint(x + width / 2, y + height / 2));
}

function scrollerAround(element: Element | null): Element | undefined {
  for (let at = element; at && at !== document.body; at = at.parentElement) {
    if (at.scrollHeight > at.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(at).overflowY))
      return at;
  }
  return undefined;
}
