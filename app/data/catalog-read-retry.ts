import { type Clock, systemClock, type Timer } from '../base/clock.ts';
import { sameItems } from '../base/same-items.ts';

/** Everything that a read depends on; two contexts are one when all their parts are. */
export type CatalogReadContext = readonly unknown[];

/** An open product page and the product that it shows. */
export interface ProductPageTarget {
  readonly page: object;
  readonly productId: number;
}

/** What has to be read again. */
export interface CatalogRetryWork {
  readonly ids: ReadonlySet<number>;
  readonly listing: boolean;
  readonly pdp: ProductPageTarget | undefined;
}

interface Hub {
  readonly currentContext: () => CatalogReadContext;
  /** Whether retries may run now. */
  readonly allowed: () => boolean;
  readonly run: (work: CatalogRetryWork) => void;
}

const waits = [1000, 2000];

/** Gathers the catalog reads that failed in passing into one retry; each context gets two. */
export class CatalogReadRetry {
  private readonly _hub: Hub;
  private readonly _clock: Clock;
  private _timer: Timer | undefined;
  private _context: CatalogReadContext | undefined;
  private _attempts = 0;
  private _ids = new Set<number>();
  private _listing = false;
  private _pdp: ProductPageTarget | undefined;

  constructor(hub: Hub, clock: Clock = systemClock) {
    this._hub = hub;
    this._clock = clock;
  }

  /** Asks for a retry of what was read in a context; a context that is gone asks for nothing. */
  request(
    context: CatalogReadContext,
    work: { ids?: Iterable<number>; listing?: boolean; pdp?: ProductPageTarget },
  ): void {
    if (!isSame(context, this._hub.currentContext()) || !this._hub.allowed()) return;
    if (!isSame(context, this._context)) {
      this.reset();
      this._context = context;
    }
    const wait = waits[this._attempts];
    if (wait === undefined) return;
    for (const id of work.ids ?? []) this._ids.add(id);
    this._listing ||= work.listing ?? false;
    this._pdp = work.pdp ?? this._pdp;
    this._timer ??= this._clock.after(wait, () => this._fire());
  }

  /** Forgets the gathered work and allows two retries again. */
  reset(): void {
    this._timer?.cancel();
    this._timer = undefined;
    this._context = undefined;
    this._attempts = 0;
    this._takeWork();
  }

  private _fire(): void {
    this._timer = undefined;
    const work = this._takeWork();
    if (!isSame(this._hub.currentContext(), this._context) || !this._hub.allowed()) return;
    this._attempts++;
    this._hub.run(work);
  }

  private _takeWork(): CatalogRetryWork {
    const work = { ids: this._ids, listing: this._listing, pdp: this._pdp };
    this._ids = new Set();
    this._listing = false;
    this._pdp = undefined;
    return work;
  }
}

function isSame(a: CatalogReadContext, b: CatalogReadContext | undefined): boolean {
  return b !== undefined && sameItems(a, b);
}
