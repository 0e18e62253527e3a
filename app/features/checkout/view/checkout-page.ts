import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';

/** What the page of the checkout lends to its state. */
export interface CheckoutPage {
  readonly hub: AppState;
  readonly context: PageContext;
  /** Checks the address form and shows what is wrong; false also when there is none. */
  validate(): boolean;
  /** Leads to a field of the step. */
  leadTo(field: string): void;
  /** The shopper has finished writing. */
  blur(): void;
  /** Leads down to the tabs, past all pages between. */
  leave(): void;
}
