import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { ClientSupportController } from '../client-support/client-support-controller.ts';

type Support = Pick<
  ClientSupportController,
  'requiresUpdate' | 'requiredMinimum' | 'installed' | 'projection'
>;
type Updates = Pick<BackgroundUpdateController, 'status' | 'errorCode'>;

/** The update service holds the one package that ends the lock. */
export function offersWayOut(support: Support, { status, errorCode }: Updates): boolean {
  const { projection, installed, requiredMinimum } = support;
  const { candidate, latest, checkedAt, installedVersionCode } = status;
  if (!status.enabled || errorCode !== undefined || !support.requiresUpdate) return false;
  if (projection) {
    return (
      installedVersionCode === projection.installedVersionCode &&
      projection.matchesDirectOffer(candidate, checkedAt, latest)
    );
  }
  // The shop can't be asked: its last word was the lowest version that it serves.
  return (
    candidate !== undefined &&
    candidate.sha256 === latest?.sha256 &&
    candidate.versionCode === latest.versionCode &&
    candidate.versionCode > installedVersionCode &&
    candidate.versionCode >= (requiredMinimum ?? 0) &&
    (installed === undefined || installed.versionCode === installedVersionCode)
  );
}
