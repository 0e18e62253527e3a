/*
 * Reads and writes one text in the phone's preferences, and turns an unconfirmed write into an
 * error.
 */
import { StateError } from '../../base/errors.ts';
import type { Preferences } from '../../platform/platform.ts';

/**
 * Text stored earlier is found only under this same key.
 */
const key = 'zelvora.content-demand.intents.v1';

/** Keeps the journal of requests for missing content on this phone. */
export class PreferencesContentIntentStore {
  private readonly _preferences: Preferences;

  constructor(preferences: Preferences) {
    this._preferences = preferences;
  }

  async read(): Promise<string | undefined> {
    return this._preferences.getString(key);
  }

  async write(text: string): Promise<void> {
    // A falsy answer must not pass for success, or the caller would count on a journal that may
    // not be there.
    if (!(await this._preferences.setString(key, text)))
      throw new StateError('Content intent journal write was not confirmed');
  }
}
