import type { Preferences } from '../platform/platform.ts';

/** Keeps requests for missing content until the shop has taken them. Not available in this version. */
export class PreferencesContentIntentStore {
  constructor(_preferences: Preferences) {}
}
