/** One release to which the application can update itself. */
export interface UpdateCandidate {
  readonly versionCode: number;
  readonly versionName: string;
  /** Digest of the package: 64 lower-case hexadecimal digits. */
  readonly sha256: string;
}

/** What the phone's update service is doing. */
export type BackgroundUpdatePhase =
  | 'idle'
  | 'checking'
  | 'available'
  | 'queued'
  | 'downloading'
  | 'paused'
  | 'cancelled'
  | 'awaitingNetwork'
  | 'awaitingMeteredConsent'
  | 'awaitingSpace'
  | 'verifying'
  | 'ready'
  | 'error'
  | 'unsupported';

/** The last word of the phone's update service. Times are in milliseconds since 1970. */
export interface BackgroundUpdateStatus {
  readonly phase: BackgroundUpdatePhase;
  readonly enabled: boolean;
  /** The release that the service is working on. */
  readonly candidate: UpdateCandidate | undefined;
  /** The newest release that it knows. */
  readonly latest: UpdateCandidate | undefined;
  /** The package is downloaded and checked. */
  readonly verifiedReady: boolean;
  /** 0 when unknown. */
  readonly installedVersionCode: number;
  readonly checkedAt: number | undefined;
  /** Since when the installed version is known to be outdated. */
  readonly outdatedSince: number | undefined;
  /** A notification was tapped: the update screen should open. */
  readonly openRequested: boolean;
  readonly errorCode: string | undefined;
}
