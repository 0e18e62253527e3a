/*
 * Two pure checks of whether something newer than the installed version is known, one fed by a
 * market's projection and one by the phone's background update status. Both compare version codes,
 * and both first require that their source describes the very code that is installed, so an answer
 * left over from another version counts for nothing.
 */
import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { ClientSupportController } from '../client-support/client-support-controller.ts';
import type { DistributionPolicy } from '../distribution-policy.ts';
import type { InstalledAppVersion } from '../installed-app-version.ts';

/** A market has a newer version than the installed one, as the shop says. */
export function isNewerInMarket(
  installed: InstalledAppVersion,
  { requestedMarket }: DistributionPolicy,
  { enabled, failure, projection }: Pick<ClientSupportController, 'enabled' | 'failure' | 'projection'>,
): boolean {
  // With 120 installed, a projection made for 119 gives false even when it names 121 as the
  // latest.
  return (
    requestedMarket !== undefined &&
    enabled &&
    failure === undefined &&
    projection?.distribution === requestedMarket &&
    projection.installedVersionCode === installed.versionCode &&
    (projection.latestVersionCode ?? 0) > installed.versionCode &&
    (projection.status === 'updateAvailable' || projection.status === 'unsupportedVersion')
  );
}

/** The phone's update service has a newer version than the installed one. */
export function isNewerAtHand(
  installed: InstalledAppVersion,
  { status, errorCode }: Pick<BackgroundUpdateController, 'status' | 'errorCode'>,
): boolean {
  // The controller and the status each carry an error code, and either one is enough for false.
  return (
    status.enabled &&
    status.installedVersionCode === installed.versionCode &&
    (status.candidate?.versionCode ?? 0) > installed.versionCode &&
    errorCode === undefined &&
    status.errorCode === undefined &&
    status.phase !== 'unsupported' &&
    status.phase !== 'error'
  );
}
