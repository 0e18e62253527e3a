import type { Preferences } from '../../platform/platform.ts';

/** Keeps requests for missing content until the shop has taken them. Not available in this version: it keeps none. */
export class PreferencesContentIntentStore {
  readonly preferences: Preferences;

  constructor(preferences: Preferences) {
    this.preferences = preferences;
  }
}
