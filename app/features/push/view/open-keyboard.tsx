import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';

/** Bars leave more of the screen to the page, a keyboard always less. */
const roomBesideKeyboard = 0.75;
const fields = 'input, textarea, [contenteditable]';

const moved = new ChangeNotifier();
for (const event of ['resize', 'focusin', 'focusout']) {
  // While the focus moves it is nowhere.
  window.addEventListener(event, () => setTimeout(() => moved.notifyListeners()));
}

/** Whether the on-screen keyboard is open. */
export function useOpenKeyboard(): boolean {
  return useListenable(
    moved,
    () =>
      window.innerHeight < window.screen.height * roomBesideKeyboard &&
      document.activeElement?.matches(fields) === true,
  );
}
