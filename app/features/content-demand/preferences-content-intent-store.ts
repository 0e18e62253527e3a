import type { Preferences } from '../../platform/platform.ts';

/** Keeps requests for missing content until the shop has taken them. It keeps none: @notAvailable */
export class PreferencesContentIntentStore {
  readonly preferences: Preferences;

  constructor(preferences: Preferences) {
    this.preferences = preferences;
  }
}
