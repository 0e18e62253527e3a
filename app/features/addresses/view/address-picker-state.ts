import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { Generation } from '../../../base/generation.ts';
import { HostError, NoHandlerError } from '../../../platform/platform.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { AddressLocation } from '../address-location.ts';
import type { AddressLocator } from '../address-locator.ts';
import type { AddressMapConfig } from '../address-map-config.ts';

/** Camera of the map, as far as the picker moves it. */
export interface MapCamera {
  readonly center: AddressLocation;
  readonly zoom: number;
  move(center: AddressLocation, zoom: number): void;
}

const holes = 'بخشی از نقشه بارگیری نشد. می‌توانید مختصات و نشانی را دستی وارد کنید.';
/** From here on single houses can be told apart. */
const houseZoom = 16;

const failures: ReadonlyMap<string, string> = new Map([
  ['permission_denied', 'دسترسی به موقعیت داده نشد. نقطه را دستی انتخاب کنید.'],
  ['location_disabled', 'موقعیت دستگاه خاموش است. می‌توانید نقطه را دستی انتخاب کنید.'],
  ['cancelled', 'دریافت موقعیت متوقف شد. دوباره تلاش کنید یا نقطه را دستی انتخاب کنید.'],
]);

/** State of the location picker. What is chosen by hand wins over a position that arrives late. */
export class AddressPickerState extends ChangeNotifier {
  private readonly _locator: AddressLocator;
  private readonly _config: AddressMapConfig | undefined;
  private readonly _searches = new Generation();
  private _map: MapCamera | undefined;
  private _selected: AddressLocation | undefined;
  private _locating = false;
  private _lacksTiles = false;
  private _message: string | undefined;

  constructor(
    locator: AddressLocator,
    addressMap: AddressMapConfig | undefined,
    initial: AddressLocation | undefined,
  ) {
    super();
    this._locator = locator;
    this._config = addressMap;
    this._selected = initial;
  }

  get selected(): AddressLocation | undefined {
    return this._selected;
  }

  /** The phone is looking for its position. */
  get locating(): boolean {
    return this._locating;
  }

  get message(): string | undefined {
    return this._message;
  }

  mapReady(map: MapCamera): void {
    this._map = map;
  }

  /** `move` brings the map to the point; a point that the map itself has come to needs no more of that. */
  select(point: AddressLocation, { fromLocation = false, move = true } = {}): void {
    if (!fromLocation) this.stopLocating();
    this._selected = point;
    this._message = undefined;
    if (move && this._config) this._map?.move(point, this._withinLimits(houseZoom, this._config));
    this.notifyListeners();
  }

  /** One step nearer (1) or farther (-1). */
  zoom(step: number): void {
    const { _map: map, _config: config } = this;
    if (map && config) map.move(map.center, this._withinLimits(map.zoom + step, config));
  }

  async locate(): Promise<void> {
    const search = this._searches.next();
    this._locating = true;
    this._message = undefined;
    this.notifyListeners();
    try {
      const position = await this._locator.current();
      if (search.stale) return;
      if (position) this.select(position, { fromLocation: true });
      else this._message = 'موقعیت پیدا نشد. نقطه را روی نقشه انتخاب کنید.';
    } catch (error) {
      if (search.stale) return;
      this._message = messageOf(error);
      if (this._message === undefined) throw error;
    } finally {
      if (!search.stale) {
        this._locating = false;
        this.notifyListeners();
      }
    }
  }

  /** The shopper goes another way. */
  stopLocating(): void {
    if (!this._locating) return;
    this._searches.end();
    void this._locator.cancel();
    this._locating = false;
    this.notifyListeners();
  }

  /** Whether the map has holes. */
  set lacksTiles(isSo: boolean) {
    this._lacksTiles = isSo;
    afterFrame(() => {
      const { _lacksTiles: isTrue, _message: message } = this;
      if (this.disposed || message !== (isTrue ? undefined : holes)) return;
      this._message = isTrue ? holes : undefined;
      this.notifyListeners();
    });
  }

  override dispose(): void {
    this._searches.end();
    void this._locator.cancel();
    this._map = undefined;
    super.dispose();
  }

  private _withinLimits(zoom: number, { minZoom, maxZoom }: AddressMapConfig): number {
    return Math.min(maxZoom, Math.max(minZoom, zoom));
  }
}

function messageOf(error: unknown): string | undefined {
  if (error instanceof NoHandlerError) return 'در این دستگاه نقطه را دستی انتخاب کنید.';
  if (!(error instanceof HostError)) return undefined;
  return failures.get(error.code) ?? 'موقعیت پیدا نشد. دوباره تلاش کنید یا نقطه را دستی انتخاب کنید.';
}
