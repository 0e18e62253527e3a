import { ChangeNotifier } from '../base/change-notifier.ts';

/** Gives notice when the window has another size: the phone was turned, or a keyboard came or went. */
export const screenResized = new ChangeNotifier();

window.addEventListener('resize', () => screenResized.notifyListeners());
