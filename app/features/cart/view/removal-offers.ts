import { persianDigits } from '../../../base/digits.ts';
import { mostRemovals, type Restoration } from '../../../data/cart/cart-removals.ts';
import type { CartLine } from '../../../data/cart-line.ts';
import { ZvToast, type ZvToastHandle } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';

interface Removal {
  readonly text: string;
  /** Gives nothing when the cart can't be changed now. */
  readonly restore: () => Restoration | undefined;
}

/** Hears of the lines that are back, and whether that is all of them. */
export type Returned = (lines: readonly CartLine[], isWhole: boolean) => void;

/**
 * Offers to take back what was just removed. Each removal's message takes the place of the one before, which comes back
 * once the newer one is undone.
 */
export class RemovalOffers {
  private readonly _context: ViewContext;
  private readonly _onReturned: Returned;
  /** Those that the present message stands for, the newest last. */
  private _removals: readonly Removal[] = [];
  private _toast: ZvToastHandle | undefined;

  constructor(context: ViewContext, onReturned: Returned) {
    this._context = context;
    this._onReturned = onReturned;
  }

  add(removal: Removal): void {
    const before = this._toast?.isTold ? this._removals : [];
    this._removals = [...before, removal].slice(-mostRemovals);
    this._offer();
  }

  private _offer({ isKnown = false } = {}): void {
    const removal = this._removals.at(-1);
    if (!removal) return;
    this._toast = ZvToast.show(this._context, removal.text, {
      key: 'cart-removal',
      isKnown,
      action: { label: 'بازگردانی', onPressed: () => this._undo(removal) },
    });
  }

  private _undo({ restore }: Removal): void {
    this._removals = this._removals.slice(0, -1);
    const restoration = restore();
    const { returned = [], missing = [] } = restoration ?? {};
    const isWhole = returned.length > 0 && missing.length === 0;
    if (!isWhole) ZvToast.show(this._context, shortfallOf(restoration), { kind: 'warning' });
    this._offer({ isKnown: true });
    if (returned.length > 0) this._onReturned(returned, isWhole);
  }
}

/** Why the cart is not as it was before lines were removed. */
function shortfallOf(restoration: Restoration | undefined): string {
  if (!restoration || restoration.returned.length === 0)
    return 'بازگردانی انجام نشد. وضعیت سبد یا موجودی کالا را بررسی کنید.';
  const [first, ...others] = restoration.missing;
  return first && others.length === 0
    ? `موجودی «${first.product.name}» برای بازگردانی کامل کافی نیست. بقیه کالاها برگشتند.`
    : `موجودی ${persianDigits(String(restoration.missing.length))} کالا برای بازگردانی کامل کافی نیست. بقیه کالاها برگشتند.`;
}
