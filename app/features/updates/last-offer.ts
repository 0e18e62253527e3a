import type { Preferences } from '../../platform/platform.ts';

const versionKey = 'app.direct.last_foreground_offer';
const timeKey = 'app.direct.last_foreground_offer_at';

/** Stored version and time of the last offered release, which is not offered again for a while. */
export class LastOffer {
  private readonly _preferences: Preferences;

  constructor(preferences: Preferences) {
    this._preferences = preferences;
  }

  get versionCode(): number | undefined {
    return this._preferences.getInt(versionKey);
  }

  /** In milliseconds since 1970. */
  get at(): number | undefined {
    return this._preferences.getInt(timeKey);
  }

  async keep(versionCode: number, at: number): Promise<void> {
    try {
      await this._preferences.setInt(timeKey, Math.floor(at));
      await this._preferences.setInt(versionKey, versionCode);
    } catch {
      // At worst the same release is offered once more.
    }
  }
}
