import { parseInteger } from '../../base/json.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { Account } from '../session/account.ts';

/** How far a shopper has heard the shop's events; every account has its own, and guests share one. Outlives the process. */
export class ShopperCursor {
  private readonly _preferences: Preferences;
  private readonly _key: string;
  private _value: number;

  constructor(preferences: Preferences, { hasAccount, accountId }: Account) {
    this._preferences = preferences;
    this._key = `shopper.cursor:${hasAccount ? accountId : 'guest'}`;
    this._value = Math.max(0, parseInteger(preferences.getString(this._key) ?? '') ?? 0);
  }

  get value(): number {
    return this._value;
  }

  set value(value: number) {
    this._value = value;
    const text = String(value);
    if (this._preferences.getString(this._key) === text) return;
    // A cursor that was not stored only makes the shop tell some events again.
    void this._preferences.setString(this._key, text);
  }
}
