import { ChangeNotifier, type Listenable } from '../../../base/change-notifier.ts';
import type { Clock, Timer } from '../../../base/clock.ts';
import { Generation } from '../../../base/generation.ts';
import { StoreException } from '../../../data/store-exception.ts';
import type { Product } from '../../../domain/product.ts';
import type { Place } from '../../../toolkit/pages/view-place.ts';
import { isPermanentRefusal } from '../loading/permanent-refusal.ts';

const mostChecks = 3;
const mostAttempts = 25;
const longWaitMs = 1_200_000;

export interface PhotoAvailabilityInputs {
  readonly product: Product;
  /** Reads the product from the shop, past every cache. */
  readonly reload: () => Promise<Product>;
  readonly reconnect: Listenable;
  readonly enabled: boolean;
  readonly place: Place & Listenable;
  /** The view can be seen, not just reached by scrolling. */
  readonly isInView: () => boolean;
}

/**
 * Polls the shop for a photo that was not available, as long as somebody waits for it. All views together ask about
 * three products at most at a time, and about each once.
 */
export class PhotoAvailabilityState extends ChangeNotifier {
  /** The products that are being asked about, by their ids. */
  private static readonly _reading = new Set<number>();

  private readonly _clock: Clock;
  private readonly _products = new Generation();
  private _inputs: PhotoAvailabilityInputs | undefined;
  private _timer: Timer | undefined;
  private _attempts = 0;
  private _remaining = 0;
  private _loading = false;
  private _resolved = false;
  private _status: number | undefined;

  constructor(clock: Clock) {
    super();
    this._clock = clock;
  }

  /** Seconds until the shop is asked; 0 when no countdown runs. */
  get remaining(): number {
    return this._remaining;
  }

  get isChecking(): boolean {
    return this._loading;
  }

  /** The photo is there, or there will be none. */
  get isResolved(): boolean {
    return this._resolved;
  }

  get hasAsked(): boolean {
    return this._attempts > 0;
  }

  /** The shop's last answer is final. */
  get isRefused(): boolean {
    return isPermanentRefusal(this._status);
  }

  update(inputs: PhotoAvailabilityInputs): void {
    const before = this._inputs;
    this._inputs = inputs;
    if (before?.place !== inputs.place || before?.reconnect !== inputs.reconnect) {
      before?.place.removeListener(this._schedule);
      before?.reconnect.removeListener(this.checkNow);
      inputs.place.addListener(this._schedule);
      inputs.reconnect.addListener(this.checkNow);
    }
    if (before && !isSameWait(before.product, inputs.product)) {
      this._products.end();
      this._stop();
      this._resolved = false;
      this._loading = false;
      this._attempts = 0;
      this._status = undefined;
      this.notifyListeners();
    }
    this._schedule();
  }

  release(): void {
    this._inputs?.place.removeListener(this._schedule);
    this._inputs?.reconnect.removeListener(this.checkNow);
    this._inputs = undefined;
    this._products.end();
    this._loading = false;
    this._stop();
  }

  /** Asks at once, and counts the waits anew. */
  readonly checkNow = (): void => void this._read({ isFresh: true });

  private get _isEligible(): boolean {
    if (!this._inputs) return false;
    const { product, enabled, place } = this._inputs;
    return (
      place.isCurrent &&
      place.mayAnimate &&
      place.applicationState === 'resumed' &&
      enabled &&
      !this._loading &&
      !this.isRefused &&
      !this._resolved &&
      product.id > 0 &&
      !product.confirmedMissingPhoto
    );
  }

  /** Waits for the next check, or no longer. */
  private readonly _schedule = (): void => {
    if (!this._isEligible) {
      const hadCountdown = this._remaining > 0;
      this._stop();
      if (hadCountdown) this.notifyListeners();
      return;
    }
    if (this._timer) return;
    if (this._attempts >= mostAttempts) {
      this._timer = this._clock.after(longWaitMs, () => {
        this._timer = undefined;
        this.checkNow();
      });
      return;
    }
    this._remaining = Math.min(5 * 2 ** Math.min(this._attempts, 4), 60);
    this._timer = this._clock.every(1000, this._tick);
    this.notifyListeners();
  };

  private readonly _tick = (): void => {
    this._remaining--;
    if (this._remaining > 0) {
      if (this._inputs?.isInView()) this.notifyListeners();
      return;
    }
    this._stop();
    void this._read({ isFresh: false });
  };

  private _stop(): void {
    this._timer?.cancel();
    this._timer = undefined;
    this._remaining = 0;
  }

  private async _read({ isFresh }: { isFresh: boolean }): Promise<void> {
    if (!this._inputs || !this._isEligible) return;
    const { product, reload, isInView } = this._inputs;
    const reading = PhotoAvailabilityState._reading;
    if (!isInView() || reading.size >= mostChecks || reading.has(product.id)) {
      this._schedule();
      return;
    }
    reading.add(product.id);
    const wait = this._products.join();
    this._stop();
    this._attempts = isFresh ? 1 : this._attempts + 1;
    this._loading = true;
    this._status = undefined;
    this.notifyListeners();

    let found: Product | undefined;
    let status: number | undefined;
    try {
      found = await reload();
    } catch (error) {
      // Whatever failed, the shop is asked again, unless it has refused.
      if (error instanceof StoreException) status = error.statusCode;
    } finally {
      reading.delete(product.id);
    }
    if (wait.stale) return;
    this._loading = false;
    this._status = status;
    this._resolved = found !== undefined && isSameProduct(found, product) && isSettled(found);
    this.notifyListeners();
    this._schedule();
  }
}

function isSameProduct(a: Product, b: Product): boolean {
  return a.id === b.id && a.parentId === b.parentId;
}

function isSameWait(a: Product, b: Product): boolean {
  return isSameProduct(a, b) && a.confirmedMissingPhoto === b.confirmedMissingPhoto;
}

function isSettled(product: Product): boolean {
  return product.confirmedMissingPhoto || product.images.length > 0 || product.cardImage !== undefined;
}
