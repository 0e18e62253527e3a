import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { placeBeside } from './place-beside.ts';
import styles from './tooltip.module.css';

/** A mouse rests this long on a control before its name shows; a finger presses longer, so that menus come first. */
const hoverMs = 500;
const pressMs = 650;
const stayMs = 1500;

interface Shown {
  readonly text: string;
  readonly control: Element;
}

/** Shows the `data-tooltip` of any control under a resting mouse, a long press or the keyboard's focus. */
export function TooltipHost() {
  const [shown, setShown] = useState<Shown>();
  useEffect(() => watchControls(setShown), []);
  const bubble = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = bubble.current;
    const room = element?.offsetParent?.getBoundingClientRect();
    if (!element || !room || !shown) return;
    const control = shown.control.getBoundingClientRect();
    const { offsetWidth: width, offsetHeight: height } = element;
    const centred = {
      x: control.x + (control.width - width) / 2,
      y: control.y,
      width,
      height: control.height,
    };
    const { x, y } = placeBeside(centred, { width, height }, room, { rightToLeft: false });
    element.style.left = `${x - room.x}px`;
    element.style.insetBlockStart = `${y - room.y}px`;
  }, [shown]);
  return shown ? (
    <div ref={bubble} className={styles.tooltip} aria-hidden>
      {shown.text}
    </div>
  ) : null;
}

function watchControls(show: (shown: Shown | undefined) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let present: Element | undefined;
  let isHeld = false;

  const hide = () => {
    clearTimeout(timer);
    if (present) show(undefined);
    present = undefined;
  };
  const showAfter = (delay: number, control: Element, shown?: () => void) => {
    hide();
    timer = setTimeout(() => {
      const text = control.getAttribute('data-tooltip');
      // Something may have opened over it meanwhile.
      if (!text || !control.isConnected || control.closest('[inert]')) return;
      present = control;
      show({ text, control });
      shown?.();
    }, delay);
  };
  const controlOf = ({ target }: Event) =>
    target instanceof Element ? target.closest('[data-tooltip]') : null;

  const stop = new AbortController();
  const on = <K extends keyof DocumentEventMap>(type: K, listener: (event: DocumentEventMap[K]) => void) =>
    document.addEventListener(type, listener, { capture: true, signal: stop.signal });
  on('pointerover', (event) => {
    if (event.pointerType !== 'mouse') return;
    const control = controlOf(event);
    if (!control) hide();
    else if (control !== present) showAfter(hoverMs, control);
  });
  on('pointerdown', (event) => {
    isHeld = false;
    const control = controlOf(event);
    if (!control || event.pointerType === 'mouse') hide();
    else {
      showAfter(pressMs, control, () => {
        isHeld = true;
        timer = setTimeout(hide, stayMs);
      });
    }
  });
  // A finger that moves or leaves in time wanted something else.
  for (const type of ['pointerup', 'pointercancel'] as const) on(type, () => present ?? hide());
  // One that asked for the name did not mean to press the button.
  on('click', (event) => {
    if (!isHeld) return;
    isHeld = false;
    event.preventDefault();
    event.stopPropagation();
  });
  on('focusin', (event) => {
    const control = controlOf(event);
    if (control?.matches(':focus-visible:not([data-quiet])')) showAfter(0, control);
  });
  for (const type of ['focusout', 'scroll', 'keydown'] as const) on(type, hide);
  return () => {
    hide();
    stop.abort();
  };
}
