/**
 * Whoever writes with the phone's keyboard does not go by keys: a control that gets the focus back when a text was
 * confirmed with Enter looks as after a tap. It shows the focus as soon as a key is used on it. Gives the way to end.
 */
export function quietFocus(): () => void {
  let goesByKeys = true;
  let quiet: Element | undefined;
  const show = () => {
    quiet?.removeAttribute('data-quiet');
    quiet = undefined;
  };
  const stop = new AbortController();
  // Before all others who ask how the focus looks.
  const on = <K extends keyof WindowEventMap>(type: K, listener: (event: WindowEventMap[K]) => void) =>
    window.addEventListener(type, listener, { capture: true, signal: stop.signal });
  on('pointerdown', () => {
    goesByKeys = false;
  });
  on('keydown', ({ key, target }) => {
    show();
    if (key === 'Tab' || !isWritten(target)) goesByKeys = true;
  });
  on('focusin', ({ target }) => {
    show();
    if (goesByKeys || isWritten(target) || !(target instanceof Element)) return;
    if (!target.matches(':focus-visible')) return;
    quiet = target;
    quiet.setAttribute('data-quiet', '');
  });
  on('focusout', show);
  return () => {
    stop.abort();
    show();
  };
}

function isWritten(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches(':read-write');
}
