import { ChangeNotifier, type Listenable } from '../../base/change-notifier.ts';
import type { JsonValue } from '../../base/json.ts';
import { isPassing } from '../../data/passing-failure.ts';
import { StoreRates } from '../../domain/store-rates.ts';
import { onResume } from '../../platform/follow-state.ts';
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
  isCutOff = false;
  private readonly _sources: RatesSources;
  private _rates: StoreRates | undefined;
  private _loading = false;
  private _isAsking = false;
  private _again = false;
  private _isLive = false;
  private _stopFollowing: (() => void) | undefined;

  constructor(sources: RatesSources) {
    super();
    this._sources = sources;
    this._rates = StoreRates.parse(sources.known);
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

  heal(): Promise<void> {
    return this.load({ quietly: true });
  }

  start(): void {
    this._sources.changes.addListener(this.signal);
    this._stopFollowing = onResume(this._sources.device, this.signal);
    this.signal();
  }

  /** However often it is called while the shop is asked, the shop is asked once more. */
  async load({ quietly = false } = {}): Promise<void> {
    this._loading ||= !quietly;
    if (!quietly) this.notifyListeners();
    if (this._isAsking) {
      this._again = true;
      return;
    }
    this._isAsking = true;
    do {
      this._again = false;
      this.isCutOff = false;
      const rates = await this._sources.read().catch((error: unknown) => {
        this.isCutOff = isPassing(error);
        return undefined;
      });
      if (this.disposed) return;
      this._isLive = rates !== undefined;
      this._rates = rates ?? this._rates;
    } while (this._again);
    this._isAsking = false;
    this._loading = false;
    this.notifyListeners();
  }

  readonly signal = (): void => void this.load();

  override dispose(): void {
    this._sources.changes.removeListener(this.signal);
    this._stopFollowing?.();
    super.dispose();
  }
}
