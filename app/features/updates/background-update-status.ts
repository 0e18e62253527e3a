import { buildSettings } from '../../base/build-settings.ts';
import { isDigest } from '../../base/digest.ts';
import { FormatError } from '../../base/errors.ts';
import { isInteger, isJsonObject, type JsonObject, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import type { ReleaseMap } from '../../platform/phone-methods.ts';
import { ReleaseNotes } from './release-notes.ts';
import { trustedUpdateUri } from './update-addresses.ts';
import { parseUpdateDeltas, type UpdateDelta } from './update-delta.ts';

/** One release to which the application can update itself. */
export interface UpdateCandidate {
  readonly versionCode: number;
  readonly versionName: string;
  /** The lowest system version that it runs on. */
  readonly minSdk: number;
  /** Size of the whole package. */
  readonly bytes: number;
  /** Digest of the package: 64 lower-case hexadecimal digits. */
  readonly sha256: string;
  readonly apkUrl: string;
  readonly deltas: readonly UpdateDelta[];
  readonly releaseNotes: ReleaseNotes | undefined;
}

const wirePhases = {
  idle: 'idle',
  checking: 'checking',
  available: 'available',
  queued: 'queued',
  downloading: 'downloading',
  paused: 'paused',
  cancelled: 'cancelled',
  awaiting_network: 'awaitingNetwork',
  awaiting_metered_consent: 'awaitingMeteredConsent',
  awaiting_space: 'awaitingSpace',
  verifying: 'verifying',
  ready: 'ready',
  error: 'error',
} as const;

/** What the phone's update service is doing; "unsupported" where the application does not update itself. */
export type BackgroundUpdatePhase = (typeof wirePhases)[keyof typeof wirePhases] | 'unsupported';

/** Last reported status of the phone's update service. Times are in milliseconds since 1970. */
export class BackgroundUpdateStatus {
  readonly phase: BackgroundUpdatePhase;
  /** The release that the service is working on. */
  readonly candidate: UpdateCandidate | undefined;
  readonly downloadedBytes: number;
  readonly totalBytes: number;
  /** Free space on the phone, if it was measured. */
  readonly freeBytes: number | undefined;
  readonly connected: boolean;
  /** The connection costs money by the amount. */
  readonly metered: boolean;
  /** The phone could tell whether it does. */
  readonly meteringKnown: boolean;
  readonly notificationsAllowed: boolean;
  /** The package is downloaded and checked. */
  readonly verifiedReady: boolean;
  readonly readyAt: number | undefined;
  /** 0 when unknown. */
  readonly installedVersionCode: number;
  readonly installedVersionName: string | undefined;
  /** The newest release that it knows. */
  readonly latest: UpdateCandidate | undefined;
  readonly checkedAt: number | undefined;
  /** Since when the installed version is known to be outdated. */
  readonly outdatedSince: number | undefined;
  readonly errorCode: string | undefined;
  readonly enabled: boolean;
  /** A notification was tapped: the update screen should open. */
  readonly openRequested: boolean;
  readonly bytesPerSecond: number | undefined;
  readonly etaSeconds: number | undefined;
  /** How much of the package is there, from 0 to 1; nothing while its size is unknown. */
  readonly progress: number | undefined;

  constructor(status: Partial<BackgroundUpdateStatus> = {}) {
    this.phase = status.phase ?? 'idle';
    this.candidate = status.candidate;
    this.downloadedBytes = status.downloadedBytes ?? 0;
    this.totalBytes = status.totalBytes ?? 0;
    this.freeBytes = status.freeBytes;
    this.connected = status.connected ?? false;
    this.metered = status.metered ?? false;
    this.meteringKnown = status.meteringKnown ?? false;
    this.notificationsAllowed = status.notificationsAllowed ?? false;
    this.verifiedReady = status.verifiedReady ?? false;
    this.readyAt = status.readyAt;
    this.installedVersionCode = status.installedVersionCode ?? 0;
    this.installedVersionName = status.installedVersionName;
    this.latest = status.latest;
    this.checkedAt = status.checkedAt;
    this.outdatedSince = status.outdatedSince;
    this.errorCode = status.errorCode;
    this.enabled = status.enabled ?? false;
    this.openRequested = status.openRequested ?? false;
    this.bytesPerSecond = status.bytesPerSecond;
    this.etaSeconds = status.etaSeconds;
    const { totalBytes: total, downloadedBytes: downloaded } = this;
    this.progress = total < 1 ? undefined : Math.min(1, Math.max(0, downloaded / total));
  }

  /** Reads the service's answer. Fails when it contradicts itself. */
  static fromMap(map: JsonObject): BackgroundUpdateStatus {
    const phase = Object.entries(wirePhases).find(([wire]) => wire === map.phase)?.[1];
    if (!phase) throw new FormatError('Invalid native update phase');
    const { candidate: offered = null, latest, installed_version_name: name = null } = map;
    if (offered !== null && !isJsonObject(offered)) throw new TypeError('The candidate is not a map');
    const candidate = offered ? BackgroundUpdateStatus.candidateFromMap(offered) : undefined;
    const installedVersionCode = count(map.installed_version_code) ?? 0;
    const readyAt = instant(map.ready_at);
    const verifiedReady = map.verified_ready === true;
    const isWhole =
      phase === 'ready' && candidate && installedVersionCode < candidate.versionCode && readyAt !== undefined;
    if (verifiedReady && !isWhole) throw new FormatError('Invalid verified update status');
    if (name !== null && typeof name !== 'string') throw new TypeError('The version name is not a text');
    return new BackgroundUpdateStatus({
      phase,
      candidate,
      installedVersionCode,
      readyAt,
      verifiedReady,
      downloadedBytes: count(map.downloaded_bytes) ?? 0,
      totalBytes: count(map.total_bytes ?? candidate?.bytes) ?? 0,
      freeBytes: isInteger(map.free_bytes) ? Math.max(0, map.free_bytes) : undefined,
      connected: map.connected === true,
      metered: map.metered === true,
      meteringKnown: map.metering_known === true,
      notificationsAllowed: map.notifications_allowed === true,
      installedVersionName: name ?? undefined,
      latest: isJsonObject(latest) ? BackgroundUpdateStatus.candidateFromMap(latest) : undefined,
      checkedAt: instant(map.checked_at),
      outdatedSince: instant(map.outdated_since),
      errorCode: typeof map.error_code === 'string' ? map.error_code : undefined,
      enabled: map.enabled === true,
      openRequested: map.open_requested === true,
      bytesPerSecond: measure(map.bytes_per_second, Math.round),
      etaSeconds: measure(map.eta_seconds, Math.ceil),
    });
  }

  /** Reads a release as the service describes it. */
  static candidateFromMap(map: JsonObject): UpdateCandidate {
    const { version_code: versionCode, min_sdk: minSdk, bytes, sha256 } = map;
    const address = Uri.parse(textForm(map.apk_url));
    if (
      map.package !== buildSettings.applicationId ||
      !isPositive(versionCode) ||
      !isPositive(minSdk) ||
      !isPositive(bytes) ||
      typeof sha256 !== 'string' ||
      !isDigest(sha256) ||
      !address?.path.endsWith('.apk') ||
      !trustedUpdateUri(address.toString())
    )
      throw new FormatError('Invalid native update candidate');
    return {
      versionCode,
      versionName: textForm(map.version_name, String(versionCode)),
      minSdk,
      bytes,
      sha256,
      apkUrl: address.toString(),
      releaseNotes: ReleaseNotes.fromManifest(map),
      deltas: parseUpdateDeltas(map.deltas, bytes, versionCode),
    };
  }

  /** Describes a release to the service. */
  static candidateMap(candidate: UpdateCandidate): ReleaseMap {
    const { deltas, releaseNotes } = candidate;
    return {
      package: buildSettings.applicationId,
      version_code: candidate.versionCode,
      version_name: candidate.versionName,
      apk_url: candidate.apkUrl,
      sha256: candidate.sha256,
      bytes: candidate.bytes,
      min_sdk: candidate.minSdk,
      ...(deltas.length > 0 && { deltas: deltas.map((delta) => delta.toJson()) }),
      ...(releaseNotes && { release_notes: releaseNotes.toJson() }),
    };
  }
}

function isPositive(value: unknown): value is number {
  return isInteger(value) && value > 0;
}

function count(value: unknown): number | undefined {
  return isInteger(value) && value >= 0 ? value : undefined;
}

function instant(value: unknown): number | undefined {
  return isPositive(value) ? value : undefined;
}

function measure(value: unknown, whole: (value: number) => number): number | undefined {
  return typeof value === 'number' ? Math.min(2 ** 53, Math.max(0, whole(value))) : undefined;
}
