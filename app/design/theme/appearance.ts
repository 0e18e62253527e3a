import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { DeviceSettings, Preferences } from '../../platform/platform.ts';
import { type Brightness, ZelvoraTheme, type ZvPalette, zvPalettes } from './theme.ts';

/** `system` follows the phone. */
export const themeModes = ['system', 'light', 'dark'] as const;
export type ThemeMode = (typeof themeModes)[number];

const keys = {
  mode: 'appearance.theme',
  palette: 'appearance.palette',
  diagonalMark: 'appearance.diagonalPhotoMark',
} as const;

/** The shopper's theme settings: light or dark, palette, mark on photos. A choice shows at once, then is stored. */
export class ZvAppearance extends ChangeNotifier {
  private readonly _preferences: Preferences;
  private _mode: ThemeMode;
  private _preview: ThemeMode = 'system';
  private _palette: ZvPalette;
  private _showDiagonalMark: boolean;
  /** What was chosen last, stored or not. */
  private _wantedMark: boolean;

  constructor(preferences: Preferences) {
    super();
    this._preferences = preferences;
    const stored = <T extends string>(key: string, names: readonly T[]) =>
      names.find((name) => name === preferences.getString(key));
    this._mode = stored(keys.mode, themeModes) ?? 'system';
    this._palette = stored(keys.palette, zvPalettes) ?? 'zelvora';
    this._wantedMark = this._showDiagonalMark = preferences.getBool(keys.diagonalMark) ?? false;
  }

  get effectiveMode(): ThemeMode {
    return this._mode;
  }

  get palette(): ZvPalette {
    return this._palette;
  }

  themeFor(brightness: Brightness): ZelvoraTheme {
    return ZelvoraTheme.forPalette(brightness, this._palette);
  }

  /** What the shopper sees on a phone that is itself dark or light. */
  themeOn({ dark }: Pick<DeviceSettings, 'dark'>): ZelvoraTheme {
    const mode = this._preview === 'system' ? this._mode : this._preview;
    return this.themeFor(mode === 'system' ? (dark ? 'dark' : 'light') : mode);
  }

  /** Light or dark for show, in place of what the shopper chose; `system` ends that. It is never stored. */
  get preview(): ThemeMode {
    return this._preview;
  }

  set preview(mode: ThemeMode) {
    if (mode === this._preview) return;
    this._preview = mode;
    this.notifyListeners();
  }

  /** Protected photos carry the shop's mark, and may then be captured from the screen. */
  get showDiagonalMark(): boolean {
    return this._showDiagonalMark;
  }

  /** Whether the page that holds the application decides its look; on a phone there is none. */
  get followsHost(): boolean {
    return false;
  }

  async setMode(mode: ThemeMode): Promise<void> {
    if (mode === this._mode) return;
    this._mode = mode;
    this.notifyListeners();
    await this._preferences.setString(keys.mode, mode);
  }

  async setPalette(palette: ZvPalette): Promise<void> {
    if (palette === this._palette) return;
    this._palette = palette;
    this.notifyListeners();
    await this._preferences.setString(keys.palette, palette);
  }

  /** Shows only once it is stored: protection must not end on a wish. */
  readonly setDiagonalMark = async (value: boolean): Promise<void> => {
    if (value === this._wantedMark) return;
    this._wantedMark = value;
    if (!(await this._preferences.setBool(keys.diagonalMark, value))) {
      if (value === this._wantedMark) this._wantedMark = this._showDiagonalMark;
      return;
    }
    this._showDiagonalMark = value;
    this.notifyListeners();
  };
}
