import { useSyncExternalStore } from 'react';

/** Bars leave more of the screen to the page, a keyboard always less. */
const roomBesideKeyboard = 0.75;
const fields = 'input, textarea, [contenteditable]';

/** The phone's keyboard covers a part of the screen. */
export function useOpenKeyboard(): boolean {
  return useSyncExternalStore(subscribe, isOpen);
}

function isOpen(): boolean {
  return (
    window.innerHeight < window.screen.height * roomBesideKeyboard &&
    document.activeElement?.matches(fields) === true
  );
}

function subscribe(listener: () => void): () => void {
  const events = ['resize', 'focusin', 'focusout'] as const;
  // While the focus moves it is nowhere.
  const tell = () => setTimeout(listener);
  for (const event of events) window.addEventListener(event, tell);
  return () => {
    for (const event of events) window.removeEventListener(event, tell);
  };
}
