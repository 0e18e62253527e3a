import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { Generation } from '../../../base/generation.ts';
import type { BoardPinout } from '../../../domain/board-pinout.ts';

/** The pinout of the board on the photo that is shown, and whether its pins lie over the photo. */
export class GalleryPinout extends ChangeNotifier {
  private readonly _load: AppState['loadProductPinout'];
  private readonly _loads = new Generation();
  private _owner: number | undefined;
  private _pinout: BoardPinout | undefined;
  private _showPins = false;

  constructor(load: AppState['loadProductPinout']) {
    super();
    this._load = load;
  }

  /** Nothing for a product without one, or as long as it is not known. */
  get pinout(): BoardPinout | undefined {
    return this._pinout;
  }

  get hasPins(): boolean {
    return this._pinout?.sections.some(({ pins }) => pins.some(({ state }) => state === 'pin')) ?? false;
  }

  get showPins(): boolean {
    return this._showPins;
  }

  togglePins(): void {
    this._showPins = !this._showPins;
    this.notifyListeners();
  }

  /** Another product's photo is shown; with `refresh`, the pinout may have changed. */
  async resolve(owner: number, { refresh = false } = {}): Promise<void> {
    if (owner === this._owner && !refresh) return;
    const load = this._loads.next();
    this._owner = owner;
    this._showPins = false;
    this._pinout = undefined;
    this.notifyListeners();
    // Without its pinout the photo is as good as ever.
    const pinout = await this._load(owner, () => !load.stale).catch(() => undefined);
    if (load.stale || pinout?.productId !== owner) return;
    this._pinout = pinout;
    this.notifyListeners();
  }

  override dispose(): void {
    this._loads.end();
    super.dispose();
  }
}
