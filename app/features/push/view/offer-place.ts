import { ValueNotifier } from '../../../base/change-notifier.ts';

/** The room below the lines of the cart, as long as there are any. */
export const offerPlace = new ValueNotifier<HTMLElement | undefined>(undefined);
