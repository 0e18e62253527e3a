import { StateError } from '../../base/errors.ts';
import type { Preferences } from '../../platform/platform.ts';

/** How much of the store's navigation is shown. */
const navigationModes = ['full', 'compact', 'hidden'] as const;
export type NavigationMode = (typeof navigationModes)[number];

interface Surroundings {
  readonly preferences: Preferences;
  readonly notify: () => void;
}

const keys = {
  audio: 'feedback.audio',
  haptics: 'feedback.haptics',
  reducedMotion: 'accessibility.reduced_motion',
  navigationMode: 'navigation.mode',
  welcomed: 'welcomed',
} as const;
const switches = [keys.audio, keys.haptics, keys.reducedMotion] as const;

/** A switch of the settings page. */
type PreferenceKey = (typeof switches)[number];

/** The shopper's settings but for the theme (`ZvAppearance`). One counts once it is stored; else it fails. */
export class ShopperPreferences {
  private readonly _hub: Surroundings;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  get audioEnabled(): boolean {
    return this._hub.preferences.getBool(keys.audio) ?? false;
  }

  get hapticsEnabled(): boolean {
    return this._hub.preferences.getBool(keys.haptics) ?? true;
  }

  get reducedMotion(): boolean {
    return this._hub.preferences.getBool(keys.reducedMotion) ?? false;
  }

  get navigationMode(): NavigationMode {
    const stored = this._hub.preferences.getString(keys.navigationMode);
    return navigationModes.find((mode) => mode === stored) ?? 'full';
  }

  /** The shopper has seen the welcome. */
  get welcomed(): boolean {
    return this._hub.preferences.getBool(keys.welcomed) ?? false;
  }

  /** What is no switch is ignored. */
  async setPreference(key: PreferenceKey, value: boolean): Promise<void> {
    if (!switches.includes(key)) return;
    await this._stored(this._hub.preferences.setBool(key, value));
  }

  async setNavigationMode(mode: string): Promise<void> {
    if (!navigationModes.some((known) => known === mode)) return;
    await this._stored(this._hub.preferences.setString(keys.navigationMode, mode));
  }

  async finishWelcome(): Promise<void> {
    await this._stored(this._hub.preferences.setBool(keys.welcomed, true));
  }

  private async _stored(write: Promise<boolean>): Promise<void> {
    if (!(await write)) throw new StateError('Preference could not be saved');
    this._hub.notify();
  }
}
