import type { Clock } from '../../base/clock.ts';
import { parseInteger } from '../../base/json.ts';
import { Throttle } from '../../base/throttle.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { Account } from '../session/account.ts';

const storingMs = 1000;

/** Stored position in the event stream, from which listening goes on. Accounts have their own; guests share one. */
export class ShopperCursor {
  private readonly _preferences: Preferences;
  private readonly _key: string;
  private readonly _storing: Throttle;
  private _value: number;

  constructor(preferences: Preferences, { hasAccount, accountId }: Account, clock: Clock) {
    this._preferences = preferences;
    this._key = `shopper.cursor:${hasAccount ? accountId : 'guest'}`;
    this._value = Math.max(0, parseInteger(preferences.getString(this._key) ?? '') ?? 0);
    this._storing = new Throttle(clock, storingMs, () => this.store());
  }

  get value(): number {
    return this._value;
  }

  set value(value: number) {
    this._value = value;
    this._storing.request();
  }

  /** Many events in a row are noted together a moment later; whoever stops listening notes them now. */
  store(): void {
    const text = String(this._value);
    if (this._preferences.getString(this._key) === text) return;
    // A cursor that was not stored only makes the shop tell some events again.
    void this._preferences.setString(this._key, text);
  }
}
