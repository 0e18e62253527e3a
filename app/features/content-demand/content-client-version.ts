/*
 * Asks the platform for the package name, version name and version code, and joins a reply that
 * passes the checks into one text such as `android-1.4.0+27`. A reply for another package, an
 * unfit field, an error or a late answer gives undefined, so a caller has no error to handle.
 */
import { buildSettings } from '../../base/build-settings.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { isInteger, isJsonObject } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { Channels } from '../../platform/platform.ts';

/** How signals name the installed application; nothing when the phone does not say it within two seconds. */
export async function contentClientVersion(
  channels: Channels,
  clock: Clock = systemClock,
): Promise<string | undefined> {
  try {
    const asked = channels.invoke('zelvora/platform', 'appVersion');
    const reply = await within(clock, 2000, asked, 'No application version');
    if (!isJsonObject(reply) || reply.package_name !== buildSettings.applicationId) return undefined;
    const { version_name: name, version_code: code } = reply;
    const isNamed = typeof name === 'string' && /^[A-Za-z0-9][A-Za-z0-9._+-]{0,39}$/.test(name);
    // A version code must be a whole number from 1 up to the largest signed 32-bit integer.
    const isNumbered = isInteger(code) && code >= 1 && code <= 2_147_483_647;
    return isNamed && isNumbered ? `android-${name}+${code}` : undefined;
  } catch {
    return undefined; // signals do without it
  }
}
