import type { BackgroundUpdateStatus } from '../background-update-status.ts';
import { InstalledAppVersion, isVersionCode, isVersionName } from '../installed-app-version.ts';

/** The better of two descriptions of the installed version; one without a name leaves room for the phone's own. */
export function bestKnownVersion(
  installed: InstalledAppVersion | undefined,
  status: BackgroundUpdateStatus | undefined,
): InstalledAppVersion | undefined {
  const reported = status && versionOf(status);
  const isOther = installed !== undefined && installed.versionCode !== reported?.versionCode;
  return installed?.versionName !== undefined || isOther ? installed : reported;
}

function versionOf({
  installedVersionCode: code,
  installedVersionName: name,
}: BackgroundUpdateStatus): InstalledAppVersion | undefined {
  if (!isVersionCode(code)) return undefined;
  return new InstalledAppVersion(code, isVersionName(name) ? name : undefined);
}
