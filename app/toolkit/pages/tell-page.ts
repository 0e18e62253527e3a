import { afterFrame } from '../frames.ts';
import { isBeingSaid, say } from '../say.ts';

/** Says its own name when it is chosen. */
const choice = '[aria-current], [aria-pressed=true]';

/**
 * Announces page changes to screen readers: they say the name of the page in sight, whichever way it has come there,
 * and again when it gets another one. Mostly it is said with the focus, which begins on the page when nothing there has
 * it. Returns the function that ends it.
 */
export function tellPage(): () => void {
  /** What was said last. */
  let heard = whereFocusIs();
  /** What was pressed since then. */
  let pressed: Node | undefined;
  const tell = () => {
    const page = pageInSight();
    const name = page?.ariaLabel;
    if (!page || !name || (heard.page === page && heard.name === name)) return;
    const isNew = heard.page !== page || !heard.name;
    const focused = reachable(document.activeElement);
    const isChosen = focused?.matches(choice) && pressed !== undefined && focused.contains(pressed);
    pressed = undefined;
    if (!focused || (focused === page && !isBeingSaid(name))) {
      page.blur(); // a name is only said with the focus
      page.focus({ preventScroll: true });
    } else if (!isBeingSaid(name) && (isNew || !(isChosen || focused.matches(':read-write')))) {
      // Nobody is interrupted in writing.
      say(name);
    }
    heard = { page, name };
  };
  // A page may have come into sight before anybody could tell.
  let callOff = afterFrame(tell);
  const onFocusIn = () => {
    heard = whereFocusIs();
  };
  const onClick = ({ target }: MouseEvent) => {
    pressed = target as Node;
  };
  // A page is named anew whenever its title comes into sight or is drawn.
  const names = new MutationObserver((changes) => {
    if (!changes.some(({ target }) => (target as Element).matches(pages))) return;
    callOff();
    callOff = afterFrame(tell);
  });
  names.observe(document.body, { subtree: true, attributeFilter: ['aria-label'] });
  document.addEventListener('focusin', onFocusIn);
  document.addEventListener('click', onClick, true);
  return () => {
    callOff();
    names.disconnect();
    document.removeEventListener('focusin', onFocusIn);
    document.removeEventListener('click', onClick, true);
  };
}

const pages = '[role=main]';

/** Where the focus goes, the name of the page around it is said, too. */
function whereFocusIs() {
  const page = document.activeElement?.closest(pages);
  return { page, name: page?.ariaLabel };
}

/** Of pages in pages the innermost. */
function pageInSight(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>(pages)].findLast((page) => reachable(page));
}

function reachable(element: Element | null): Element | undefined {
  if (!element || element === document.body || element.closest('[inert]')) return undefined;
  return element.checkVisibility({ checkVisibilityCSS: true }) ? element : undefined;
}
