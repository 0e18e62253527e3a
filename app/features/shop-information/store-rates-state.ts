import { FormatError } from '../../base/errors.ts';
import type { JsonValue } from '../../base/json.ts';
import { ShopReading } from '../../data/shop-reading.ts';
import { StoreRates } from '../../domain/store-rates.ts';

interface RatesSources {
  /** The "currency" of what the shop has last told of itself. */
  readonly known: JsonValue | undefined;
  /** Asks the shop. */
  readonly read: () => Promise<StoreRates | undefined>;
}

/** The shop's exchange rates. What is known stays when they can't be read. */
export class StoreRatesState extends ShopReading<StoreRates> {
  private readonly _sources: RatesSources;
  private _rates: StoreRates | undefined;
  private _isLive = false;
  private _next: Promise<void> | undefined;

  constructor(sources: RatesSources) {
    super();
    this._sources = sources;
    this._rates = StoreRates.parse(sources.known);
  }

  get rates(): StoreRates | undefined {
    return this._rates;
  }

  /** The rates are the shop's answer to the last question. */
  get isLive(): boolean {
    return this._isLive;
  }

  readonly signal = (): void => void this.load();

  /** Who asks while the shop is being asked need not hold on: it is asked once more, and the answer shows by itself. */
  override async load(): Promise<void> {
    if (!this.reading) return super.load();
    this._next ??= this.reading.then(() => {
      this._next = undefined;
      void this.load();
    });
  }

  protected get isWanted(): boolean {
    return true;
  }

  protected async ask(): Promise<StoreRates> {
    const rates = await this._sources.read();
    if (!rates) throw new FormatError('Expected exchange rates');
    return rates;
  }

  protected take(rates: StoreRates): void {
    this._rates = rates;
    this._isLive = true;
  }

  protected override miss(): void {
    this._isLive = false;
  }

  protected explain(): string {
    return 'نرخ معتبر دریافت نشد. برای تلاش دوباره صفحه را به پایین بکشید.';
  }
}
