import { ChangeNotifier, type Listenable } from '../../base/change-notifier.ts';
import type { JsonValue } from '../../base/json.ts';
import { StoreRates } from '../../domain/store-rates.ts';
import type { ApplicationState } from '../../platform/platform.ts';

interface RatesSources {
  /** The "currency" of what the shop has last told of itself. */
  readonly known: JsonValue | undefined;
  /** Asks the shop. */
  readonly read: () => Promise<StoreRates | undefined>;
  /** Tells of changes that concern the whole catalog. */
  readonly changes: Listenable;
  readonly device: Listenable & { readonly state: ApplicationState };
}

/** The shop's exchange rates, read again whenever they may have changed. What is known stays when that fails. */
export class StoreRatesState extends ChangeNotifier {
  private readonly _sources: RatesSources;
  private _rates: StoreRates | undefined;
  private _loading = false;
  private _again = false;
  private _isLive = false;
  private _applicationState: ApplicationState;

  constructor(sources: RatesSources) {
    super();
    this._sources = sources;
    this._rates = StoreRates.parse(sources.known);
    this._applicationState = sources.device.state;
  }

  get rates(): StoreRates | undefined {
    return this._rates;
  }

  get loading(): boolean {
    return this._loading;
  }

  /** The rates are the shop's answer to the last question. */
  get isLive(): boolean {
    return this._isLive;
  }

  start(): void {
    this._sources.changes.addListener(this.signal);
    this._sources.device.addListener(this._deviceChanged);
    this.signal();
  }

  /** However often it is called while the shop is asked, the shop is asked once more. */
  async load(): Promise<void> {
    if (this._loading) {
      this._again = true;
      return;
    }
    this._loading = true;
    this.notifyListeners();
    do {
      this._again = false;
      const rates = await this._sources.read().catch(() => undefined);
      if (this.disposed) return;
      this._isLive = rates !== undefined;
      this._rates = rates ?? this._rates;
    } while (this._again);
    this._loading = false;
    this.notifyListeners();
  }

  readonly signal = (): void => void this.load();

  override dispose(): void {
    this._sources.changes.removeListener(this.signal);
    this._sources.device.removeListener(this._deviceChanged);
    super.dispose();
  }

  private readonly _deviceChanged = (): void => {
    const { state } = this._sources.device;
    if (state === this._applicationState) return;
    this._applicationState = state;
    if (state === 'resumed') this.signal();
  };
}
