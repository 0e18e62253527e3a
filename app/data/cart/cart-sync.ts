import { BackOff } from '../../base/back-off.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import type { Run } from '../../base/generation.ts';
import { AuthFailure } from '../session/auth-failure.ts';
import type { CartExchange } from './cart-exchange.ts';
import type { CartRecord } from './cart-record.ts';
import { type CartRecords, guest, notStoredMessage } from './cart-records.ts';
import type { CurrentCart } from './current-cart.ts';

interface CartSyncOptions {
  readonly cart: CurrentCart;
  readonly records: CartRecords;
  readonly exchange: CartExchange;
  readonly clock: Clock;
  /** Whether anything may be sent at all. */
  readonly isAllowed: () => boolean;
  /** Shows what the shop has answered. */
  readonly publish: () => void;
}

interface Pass {
  /** Stale once another account uses the cart. */
  readonly run: Run;
  readonly ended: Promise<void>;
}

const afterPass = 80;
const conflictMessage = 'تعداد بعضی کالاها در دستگاه دیگری تغییر کرده است.';
const reviewMessage = 'تعداد بعضی کالاها نیاز به بازبینی دارد.';
const offlineMessage = 'تغییرات سبد پس از اتصال هماهنگ می‌شوند.';

/** Schedules synchronisation: one pass at a time (single flight), with a back-off after failures. */
export class CartSync {
  private readonly _options: CartSyncOptions;
  private readonly _failures = new BackOff(3000, 48_000);
  private _pass: Pass | undefined;
  private _timer: Timer | undefined;
  private _rerunRequested = false;
  private _syncing = false;
  private _hasMore = false;

  constructor(options: CartSyncOptions) {
    this._options = options;
  }

  get syncing(): boolean {
    return this._syncing;
  }

  /** Edits wait for the next pass: they came during the last one, or were more than one batch. */
  get hasMore(): boolean {
    return this._hasMore && this._options.isAllowed();
  }

  /** Runs a pass, or joins the one under way. Ends when one for the present owner has ended. */
  async sync(): Promise<void> {
    if (!this._options.isAllowed()) return;
    this._timer?.cancel();
    this._pass ??= this._begin();
    const { run, ended } = this._pass;
    await ended;
    if (run.stale) await this.sync();
  }

  /** The cart has changed elsewhere: runs a pass now, or another one after the one under way. */
  invalidate(): void {
    if (this._pass) this._rerunRequested = true;
    else void this.sync();
  }

  schedule(delayMs: number): void {
    this._timer?.cancel();
    this._timer = this._options.clock.after(delayMs, () => void this.sync());
  }

  forgetFailures(): void {
    this._failures.reset();
  }

  private _begin(): Pass {
    const run = this._options.cart.joinOwner();
    const ended = this._synchronize(run).finally(() => {
      this._pass = undefined;
    });
    return { run, ended };
  }

  private async _synchronize(run: Run): Promise<void> {
    const { cart } = this._options;
    this._syncing = true;
    if (cart.record.isWaiting && cart.message !== undefined && cart.conflicts.length === 0) cart.notify();
    const succeeded = await this._exchangeWith(cart.owner, run);
    this._syncing = false;
    cart.notify();

    const hasConflicts = cart.conflicts.length > 0;
    this._hasMore = succeeded && cart.record.isWaiting && !hasConflicts;
    if (this._rerunRequested || run.stale || this._hasMore) {
      this._rerunRequested = false;
      this.schedule(afterPass);
    } else if (!succeeded && !hasConflicts) {
      this.schedule(this._failures.next());
    }
  }

  private async _exchangeWith(owner: string, run: Run): Promise<boolean> {
    const { cart, records, exchange, publish } = this._options;
    try {
      await records.ensureSaved();
      if (owner !== guest) await exchange.claimGuest(owner);
      if (run.stale) return false;
      await exchange.syncOwner(owner);
      this._failures.reset();
      this._rerunRequested ||= exchange.isOvertaken;
      if (run.stale) return true;
      cart.message = conflictMessageOf(cart.disputed);
      publish();
      return true;
    } catch (error) {
      if (run.stale) return false;
      cart.message = records.isBehind ? notStoredMessage : messageOf(error);
      publish(); // a guest's lines may have moved into the account before
      return false;
    }
  }
}

function conflictMessageOf({ conflicts, isChangedElsewhere }: CartRecord): string | undefined {
  if (conflicts.length === 0) return undefined;
  return isChangedElsewhere ? conflictMessage : reviewMessage;
}

/** What the shop refuses it explains best itself; a lost session is the sign-in's matter. */
function messageOf(error: unknown): string {
  return error instanceof AuthFailure && error.status !== 401 ? error.message : offlineMessage;
}
