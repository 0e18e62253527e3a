/*
 * Turns the phone's answer about the installed package into a checked value, and tells whether the
 * installation followed soon after the release. `read` asks over the channel under a time limit
 * and hands the answer to `fromNative`, which builds an object only when package, version code and
 * version name fit. Stored times are in seconds.
 */
import { buildSettings } from '../../base/build-settings.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { isInteger, isJsonObject } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';

const day = 86_400;
const highestVersionCode = 2_100_000_000;

/** The application as it is installed on this phone. */
export class InstalledAppVersion {
  readonly versionCode: number;
  readonly versionName: string | undefined;
  /** When this build was released, in seconds since 1970. */
  readonly releaseEpochSeconds: number = buildSettings.releaseTime;
  readonly installEpochSeconds: number | undefined;

  constructor(versionCode: number, versionName?: string, installEpochSeconds?: number) {
    this.versionCode = versionCode;
    this.versionName = versionName;
    this.installEpochSeconds = installEpochSeconds;
  }

  /** Asks the phone for two seconds; nothing when its answer makes no sense. */
  static async read(
    channels: Channels,
    clock: Clock = systemClock,
  ): Promise<InstalledAppVersion | undefined> {
    const reply = channels.invoke('zelvora/platform', 'appVersion');
    // Nothing is caught here: running out of time rejects, while an answer that does not fit gives
    // undefined.
    return InstalledAppVersion.fromNative(await within(clock, 2000, reply, 'No application version'));
  }

  static fromNative(value: HostValue): InstalledAppVersion | undefined {
    if (!isJsonObject(value) || value.package_name !== buildSettings.applicationId) return undefined;
    // A missing name and a null one count the same and are accepted; a malformed one refuses the
    // whole answer. A bad installation time is merely dropped.
    const { version_code: code, version_name: name = null, install_epoch_seconds: installed } = value;
    if (!isVersionCode(code)) return undefined;
    if (name !== null && !isVersionName(name)) return undefined;
    return new InstalledAppVersion(
      code,
      name ?? undefined,
      isInteger(installed) && installed > 0 ? installed : undefined,
    );
  }

  /** It was installed within 30 days of its release. `now` is in milliseconds. */
  promptlyInstalled(now: number): boolean {
    const { releaseEpochSeconds: released, installEpochSeconds: installed } = this;
    if (released <= 0 || installed === undefined) return false;
    // The limit is 2,592,000 seconds, and exactly that much is already too late. An installation
    // dated before the release or after `now` does not count either.
    return installed >= released && installed <= Math.floor(now / 1000) && installed - released < 30 * day;
  }
}

/**
 * One to 40 characters, the first a letter or digit: "1.4.0+7" passes, ".5" and an empty string do
 * not.
 */
export function isVersionName(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9][A-Za-z0-9._+-]{0,39}$/.test(value);
}

export function isVersionCode(value: unknown): value is number {
  return isInteger(value) && value >= 1 && value <= highestVersionCode;
}
