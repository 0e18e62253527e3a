import { isOneOf } from '../../base/is-one-of.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { BackgroundUpdateStatus, UpdateCandidate } from './background-update-status.ts';

const requestedInstaller = 'app.direct.requested_installer';
/** Before the digest of a package whose installation waits for the shopper's permission. */
const awaitingPermission = 'permission:';

/** Stored wish of the shopper that the installer opens by itself once its package is there. */
export class RequestedInstall {
  /** Without preferences no wish outlives a call. */
  private readonly _preferences: Preferences | undefined;

  constructor(preferences: Preferences | undefined) {
    this._preferences = preferences;
  }

  get exists(): boolean {
    return this._kept !== undefined;
  }

  /** The installer was opened for it, and asked for a permission that the shopper had not given. */
  get awaitsPermission(): boolean {
    return this._kept?.startsWith(awaitingPermission) ?? false;
  }

  isFor(candidate: UpdateCandidate): boolean {
    return this._kept === identityOf(candidate);
  }

  /** The wish holds for this package, and nothing speaks against installing it. */
  isStillWanted(status: BackgroundUpdateStatus, candidate: UpdateCandidate): boolean {
    const { installedVersionCode: installed } = status;
    const wanted = identityOf(candidate);
    return (
      status.enabled &&
      installed !== 0 &&
      candidate.versionCode > installed &&
      (this._kept === wanted || this._kept === awaitingPermission + wanted) &&
      !isInvalidArtifact(status) &&
      !isOneOf(status.phase, 'cancelled', 'paused', 'error') &&
      !(status.verifiedReady && status.errorCode !== undefined)
    );
  }

  /** Whether it is kept. */
  keep(candidate: UpdateCandidate, { untilPermitted = false } = {}): Promise<boolean> {
    return this._keep((untilPermitted ? awaitingPermission : '') + identityOf(candidate));
  }

  /** Whether it is gone. */
  forget(): Promise<boolean> {
    return this._keep(undefined);
  }

  private get _kept(): string | undefined {
    return this._preferences?.getString(requestedInstaller);
  }

  private async _keep(request: string | undefined): Promise<boolean> {
    if (!this._preferences) return false;
    try {
      return await (request === undefined
        ? this._preferences.remove(requestedInstaller)
        : this._preferences.setString(requestedInstaller, request));
    } catch {
      return false; // the same as a store that says no
    }
  }
}

export function isSamePackage(one: UpdateCandidate | undefined, other: UpdateCandidate): boolean {
  return one !== undefined && identityOf(one) === identityOf(other);
}

/** The package that the service had is gone or was found bad. */
export function isInvalidArtifact({ verifiedReady, errorCode = '' }: BackgroundUpdateStatus): boolean {
  return !verifiedReady && ['update_rejected', 'file_missing', 'state_unreadable'].includes(errorCode);
}

function identityOf({ versionCode, sha256 }: UpdateCandidate): string {
  return `${versionCode}:${sha256}`;
}
