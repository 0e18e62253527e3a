import { buildSettings } from '../../../base/build-settings.ts';
import type { Preferences } from '../../../platform/platform.ts';
import { isVersionCode } from '../installed-app-version.ts';

const minimumKey = `client_support.${buildSettings.flavour}.required_minimum`;
const confirmedKey = `client_support.${buildSettings.flavour}.verified_ms`;
const signedInKey = 'client_support.signed_in_before';
const week = 7 * 86_400_000;

/** Stored lock of versions that the shop no longer serves. What can't be stored holds until the application ends. */
export class ClientSupportRecord {
  private readonly _preferences: Preferences;
  private _requiredMinimum: number | undefined;
  private _confirmedAt: number;
  private _signedInBefore: boolean;

  constructor(preferences: Preferences) {
    this._preferences = preferences;
    const minimum = preferences.getInt(minimumKey);
    this._requiredMinimum = isVersionCode(minimum) ? minimum : undefined;
    this._confirmedAt = preferences.getInt(confirmedKey) ?? 0;
    this._signedInBefore = preferences.getBool(signedInKey) === true;
  }

  /** The lock: the lowest version that must be installed. */
  get requiredMinimum(): number | undefined {
    return this._requiredMinimum;
  }

  /** An account has been signed in on this phone. */
  get signedInBefore(): boolean {
    return this._signedInBefore;
  }

  /** A time ahead of the clock says nothing. */
  isConfirmedThisWeek(now: number): boolean {
    const age = now - this._confirmedAt;
    return this._confirmedAt > 0 && age >= 0 && age <= week;
  }

  noteSignIn(): void {
    if (this._signedInBefore) return;
    this._signedInBefore = true;
    void this._preferences.setBool(signedInKey, true);
  }

  /** The shop no longer serves versions below `minimum`. */
  lock(minimum: number): void {
    if (minimum !== this._requiredMinimum) void this._preferences.setInt(minimumKey, minimum);
    this._requiredMinimum = minimum;
    this._confirmedAt = 0;
    void this._preferences.remove(confirmedKey);
  }

  /** The required version is installed. */
  unlock(): void {
    if (this._requiredMinimum === undefined) return;
    this._requiredMinimum = undefined;
    void this._preferences.remove(minimumKey);
  }

  /** The shop serves the installed version. */
  confirm(now: number): void {
    this.unlock();
    this._confirmedAt = now;
    void this._preferences.setInt(confirmedKey, now);
  }
}
