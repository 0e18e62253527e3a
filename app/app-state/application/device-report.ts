/*
 * Sends a description of the phone to the shop about once a day while telemetry is on, an account
 * is present and the app is in the foreground. A call to send first weighs these conditions and
 * two waiting times, then asks the phone, then posts the answer. The time of the last try lives in
 * memory and the time of the last accepted report in the preferences, so a restart forgets the
 * first and keeps the second.
 */
import type { Clock } from '../../base/clock.ts';
import { isJsonObject, type JsonObject } from '../../base/json.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Platform, Preferences } from '../../platform/platform.ts';
import type { Bootstrap } from './bootstrap.ts';

interface Surroundings {
  readonly platform: Pick<Platform, 'channels'>;
  readonly preferences: Preferences;
  readonly auth: Pick<AuthController, 'hasAccount' | 'sessionIdentity' | 'request'>;
  readonly bootstrap: Pick<Bootstrap, 'capability'>;
  readonly clock: Clock;
  readonly foreground: boolean;
}

const sentAtKey = 'device_report_sent_at';
const day = 86_400_000;
const betweenTries = 900_000;
const members = [
  'version_code',
  'sdk_int',
  'manufacturer',
  'model',
  'abi',
  'ram_class',
  'form_factor',
] as const;

/** Telemetry: reports once a day what kind of phone an account uses. */
export class DeviceReport {
  private readonly _hub: Surroundings;
  private _isOnItsWay = false;
  private _triedAt = Number.NEGATIVE_INFINITY;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Sends the report if it is due. Never fails: the next try comes later. */
  async send(): Promise<void> {
    const { preferences, auth, clock } = this._hub;
    const now = clock.now();
    // The distance counts in both directions, so a clock set far back does not block the next try.
    // Before the first try it is infinite.
    if (!this._isWanted || this._isOnItsWay || Math.abs(now - this._triedAt) < betweenTries) return;
    const sentAt = preferences.getInt(sentAtKey);
    if (sentAt !== undefined && Math.abs(now - sentAt) < day) return;
    const { sessionIdentity } = auth;
    this._isOnItsWay = true;
    this._triedAt = now;
    try {
      const body = await this._describe();
      // Asking the phone takes time in which the shopper may sign out or change, and the report
      // must not go out under another session.
      if (!body || !this._isWanted || auth.sessionIdentity !== sessionIdentity) return;
      const { accepted } = await auth.request('POST', '/account/device-report', { body });
      // A reply without acceptance leaves the day open, and the next try may follow after 900,000
      // ms.
      if (accepted === true) await preferences.setInt(sentAtKey, now);
    } catch {
      // The shop does without until the next try.
    } finally {
      this._isOnItsWay = false;
    }
  }

  private get _isWanted(): boolean {
    const { foreground, bootstrap, auth } = this._hub;
    return foreground && bootstrap.capability('telemetry') && auth.hasAccount;
  }

  /** Nothing unless the phone tells everything. */
  private async _describe(): Promise<JsonObject | undefined> {
    const phone: unknown = await this._hub.platform.channels.invoke('zelvora/platform', 'deviceReport');
    // Missing and null count alike; 0, false and an empty text pass as answers.
    if (!isJsonObject(phone) || members.some((name) => (phone[name] ?? null) === null)) return undefined;
    return Object.fromEntries(members.map((name) => [name, phone[name] ?? null]));
  }
}
