/**
 * Hides the focus ring from those who write with the phone's keyboard: when Enter has confirmed a text, the control
 * that gets the focus back looks as after a tap. With the next key the ring is there. Returns the function that
 * ends it.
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
