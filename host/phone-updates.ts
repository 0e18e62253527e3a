/*
 * Takes a release from the shop's manifest to an installed package. A check hands what it read to
 * `_learn`, which picks the candidate; `_begin` starts the download or parks it behind an
 * obstacle, `_fetch` brings it to `ready`, and `install` followed by `finishInstallation` ends the
 * round. The phase and all that a restart needs are in `_kept`, which `_keep` writes to disk on
 * each change; progress, speed and consent to metered costs are in memory only. Nothing is asked
 * of the shop before `configure` has given a manifest, and a parked download gets another look
 * whenever `status` is called.
 */
import { existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { buildSettings } from '../app/base/build-settings.ts';
import { parseExactJson } from '../app/base/exact-json.ts';
import { isOneOf } from '../app/base/is-one-of.ts';
import { isJsonObject, objectMap } from '../app/base/json.ts';
import { collect } from '../app/data/response-body.ts';
import {
  BackgroundUpdateStatus,
  type UpdateCandidate,
} from '../app/features/updates/background-update-status.ts';
import { fetchInPieces } from '../app/features/updates/fetch-in-pieces.ts';
import { longestManifest, readReleaseManifest } from '../app/features/updates/release-manifest.ts';
import { ReleaseNotes } from '../app/features/updates/release-notes.ts';
import type { ReleaseMap, UpdateStatus } from '../app/platform/phone-methods.ts';
import { HostError } from '../app/platform/platform.ts';
import type { DataFolder } from './data-folder.ts';
import type { HostChannels } from './host-channels.ts';
import type { Network } from './network.ts';
import { askShop, downloadPackage, isPackage, isPackageNow, lengthOf } from './package-download.ts';
import { readState, writeState } from './state-file.ts';
import { UpdateJournal } from './update-journal.ts';

type Phase = UpdateStatus['phase'];

/** What outlives a restart of the phone. */
interface Kept {
  /**
   * `at` counts seconds, while the other times here are milliseconds. `sha256` is there only once
   * `finishInstallation` has put a version in.
   */
  installed: { readonly code: number; readonly name: string; readonly at: number; readonly sha256?: string };
  manifest: string | null;
  phase: Phase;
  /**
   * The release being worked on, in the form `status` hands out. `latest` is what the last good
   * check read, even when that is no newer than the installed version.
   */
  candidate: ReleaseMap | null;
  latest: ReleaseMap | null;
  /** Version of the half package, as its server names it. */
  etag: string | null;
  readyAt: number | null;
  checkedAt: number | null;
  /**
   * When a newer release was first seen; a still newer one doesn't move it, and installing clears
   * it.
   */
  outdatedSince: number | null;
  errorCode: string | null;
  /** The version whose first usable launch was written down. */
  launched: number;
}

/** What the developer or a test sets about the phone. */
export interface UpdateConditions {
  metered: boolean;
  /**
   * A set figure, not measured on the disk.
   */
  freeBytes: number;
  notificationsAllowed: boolean;
  /** Whether the application may install packages. */
  installAllowed: boolean;
  /** How fast a package comes. */
  bytesPerSecond: number;
  /** How long the installer lies over the application. */
  installerMs: number;
  /** The next order fails with this code. */
  failure: string | null;
}

const sdk = 34;
const spareBytes = 2 ** 30;
const staleMs = 6 * 3_600_000;
const firstCheckMs = 5000;
/**
 * Makes `statSync` give undefined for a missing file instead of throwing, so that the constructor
 * can count it as 0 bytes.
 */
const whenMissing = { throwIfNoEntry: false } as const;

/** The phone's own update service: it goes on while the application is closed, and never installs what it has not checked. */
export class PhoneUpdates {
  readonly conditions: UpdateConditions = {
    metered: false,
    freeBytes: 8 * 2 ** 30,
    notificationsAllowed: true,
    installAllowed: true,
    bytesPerSecond: 6_000_000,
    installerMs: 1500,
    failure: null,
  };
  /** Gives the package of an installed version, as it lies on a phone; without it no patch can be used. */
  packageOf: (version: number) => Uint8Array | undefined = () => undefined;
  /** The installer lies over the application, or has gone. */
  onInstaller: (isOpen: boolean) => void = () => undefined;

  readonly journal: UpdateJournal;
  /**
   * Where the application leaves packages that it has prepared itself; `adopt` takes them from
   * here into `_ownFolder`.
   */
  private readonly _folder: string;
  private readonly _ownFolder: string;
  private readonly _network: Network;
  private readonly _channels: HostChannels;
  private readonly _kept: Kept;
  private _openRequested = false;
  /**
   * Belongs to the newest download. Aborting it doesn't change the phase, so whoever aborts sets
   * the phase himself.
   */
  private _download: AbortController | undefined;
  private _received = 0;
  private _speed: number | undefined;
  /** The package for which the shopper accepts what the connection costs. */
  private _acceptedSha: string | undefined;
  private _firstCheck: NodeJS.Timeout | undefined;
  private _installer: NodeJS.Timeout | undefined;

  constructor(folder: DataFolder, network: Network, channels: HostChannels) {
    this._folder = folder.updates;
    this._ownFolder = join(folder.updates, 'service');
    this._network = network;
    this._channels = channels;
    mkdirSync(this._ownFolder, { recursive: true, mode: 0o700 });
    this.journal = new UpdateJournal(join(this._ownFolder, 'journal.json'));
    // What was stored is spread last and wins over these first values; a field that the stored
    // state lacks keeps the value given here.
    this._kept = {
      installed: { code: 1, name: '0.1.0', at: buildSettings.releaseTime + 3600 },
      manifest: null,
      phase: 'idle',
      candidate: null,
      latest: null,
      etag: null,
      readyAt: null,
      checkedAt: null,
      outdatedSince: null,
      errorCode: null,
      launched: 0,
      ...(readState(this._file) as Partial<Kept>),
    };
    // A download that the phone was switched off over goes on when somebody looks; a question is asked anew.
    if (this._isUnderWay) this._keep({ phase: 'awaiting_network' });
    // The question died with the process, so the phase returns to what the candidate allows;
    // otherwise it would stay `checking` until the next check.
    if (this._kept.phase === 'checking') this._keep({ phase: this._kept.candidate ? 'available' : 'idle' });
    // Without an etag nobody can tell which package the half file belongs to, so its bytes don't
    // count.
    this._received = this._kept.etag === null ? 0 : (statSync(this._partial, whenMissing)?.size ?? 0);
  }

  get installed(): Kept['installed'] {
    return this._kept.installed;
  }

  /** The package from which the application was installed. */
  get installedPath(): string | undefined {
    // Usually left here by `finishInstallation`. If not, `packageOf` is asked once and its bytes
    // are written down for later calls.
    const path = join(this._ownFolder, `installed-${this.installed.code}.apk`);
    if (existsSync(path)) return path;
    const bytes = this.packageOf(this.installed.code);
    if (!bytes) return undefined;
    writeFileSync(path, bytes, { mode: 0o600 });
    return path;
  }

  async status(): Promise<UpdateStatus> {
    // Comes before the phase is read, so that a download whose obstacle has gone is already
    // reported as begun.
    this._goOn();
    const { conditions, _kept: kept } = this;
    const candidate = this._candidate;
    const speed = kept.phase === 'downloading' ? this._speed : undefined;
    // A ready package counts in full, because `_received` is 0 after a restart once the etag has
    // been cleared. The remaining time is the missing bytes by speed: 12,000,000 bytes at
    // 6,000,000 a second give 2 seconds, and a speed of 0 gives 0 instead of infinity.
    return {
      phase: kept.phase,
      candidate: kept.candidate,
      latest: kept.latest,
      installed_version_code: kept.installed.code,
      installed_version_name: kept.installed.name,
      downloaded_bytes: kept.phase === 'ready' ? (candidate?.bytes ?? 0) : this._received,
      free_bytes: conditions.freeBytes,
      connected: this._network.online,
      metered: conditions.metered,
      metering_known: true,
      notifications_allowed: conditions.notificationsAllowed,
      enabled: kept.manifest !== null,
      open_requested: this._openRequested,
      verified_ready: kept.phase === 'ready',
      ready_at: kept.readyAt,
      checked_at: kept.checkedAt,
      outdated_since: kept.outdatedSince,
      error_code: kept.errorCode,
      ...(speed !== undefined && {
        bytes_per_second: speed,
        eta_seconds: speed > 0 && candidate ? (candidate.bytes - this._received) / speed : 0,
      }),
    };
  }

  /**
   * Null switches the service off: a running download ends and its candidate becomes `available`
   * again, while a ready package stays ready. With a manifest, a first check follows after five
   * seconds if the last good one is over six hours old.
   */
  configure(manifest: string | null): void {
    clearTimeout(this._firstCheck);
    this._keep({ manifest });
    if (manifest === null) {
      this._download?.abort();
      if (this._isUnderWay) this._keep({ phase: 'available' });
    } else if (this._isStale) {
      this._firstCheck = setTimeout(() => void this.check(), firstCheckMs);
      // A waiting check alone must not keep the process alive.
      this._firstCheck.unref();
    }
  }

  async checkIfStale(): Promise<void> {
    if (this._isStale) await this.check();
  }

  /** Asks the shop for the newest release, and begins to fetch it when that costs the shopper nothing. */
  async check(): Promise<void> {
    const { manifest } = this._kept;
    if (manifest === null) return;
    // While a package is on its way or ready, the check runs without touching phase or error.
    // After a pause or cancellation only the old error is cleared, so that the shopper's decision
    // stays visible.
    if (!this._isBusy)
      this._keep({ phase: this._isStopped ? this._kept.phase : 'checking', errorCode: null });
    try {
      const answer = await askShop(this._network, manifest, { 'Cache-Control': 'no-cache' });
      // `longestManifest` bounds what is gathered from the answer. A page that is no JSON fails
      // here, before the status code is looked at, and ends in the same `manifest_unavailable`.
      const value = parseExactJson(Buffer.from(await collect(answer, longestManifest)).toString());
      if (answer.statusCode !== 200 || !isJsonObject(value)) throw new HostError('manifest_unavailable');
      // Read as for a first installation, so that it also tells of the installed version.
      const release = readReleaseManifest(value, ReleaseNotes.fromManifest(value), {
        packageName: buildSettings.applicationId,
        versionCode: 0,
        sdkInt: sdk,
      });
      this._learn(release);
    } catch (error) {
      // A failed question must not disturb a package that is under way or ready. `checkedAt` isn't
      // moved by a failure either, so `checkIfStale` still asks again.
      if (this._isBusy) return;
      const errorCode = error instanceof HostError ? error.code : 'manifest_unavailable';
      const phase = this._kept.candidate ? 'available' : 'idle';
      this._keep({ phase: this._isStopped ? this._kept.phase : phase, errorCode });
    }
  }

  /** Downloads the candidate in the background. */
  start(digest: unknown, confirmMetered: boolean): void {
    const candidate = this._candidate;
    // The digest names the release that the caller means; if a check has replaced it since,
    // nothing is downloaded in its stead.
    if (candidate?.sha256 !== digest || !candidate) throw new HostError('candidate_changed');
    if (this._kept.phase === 'ready') throw new HostError('update_ready');
    // Consent is tied to this one package, so a later release on a metered connection asks again,
    // as does a restart.
    if (confirmMetered) this._acceptedSha = candidate.sha256;
    this._begin(candidate);
  }

  /**
   * Half file and etag stay, so `start` can go on where this stopped. `cancel` drops both, and the
   * next start begins at 0.
   */
  pause(): void {
    this._download?.abort();
    if (this._kept.candidate && this._kept.phase !== 'ready')
      this._keep({ phase: 'paused', errorCode: null });
  }

  async cancel(digest: unknown): Promise<void> {
    const candidate = this._candidate;
    if (!candidate || candidate.sha256 !== digest) throw new HostError('candidate_changed');
    if (this._kept.phase === 'ready') throw new HostError('update_already_ready');
    this._download?.abort();
    this._received = 0;
    await rm(this._partial, { force: true });
    this._keep({ phase: 'cancelled', etag: null, errorCode: null });
  }

  /** Takes over a package that the application says it has prepared, once it has proved to be one. */
  async adopt(path: unknown, offered: unknown): Promise<void> {
    const candidate = BackgroundUpdateStatus.candidateFromMap(objectMap(offered));
    const name = `zelvora-${candidate.versionCode}-${candidate.sha256}.apk`;
    // The path must be exactly the one built from the offered version and digest, so the
    // application can't point to a file elsewhere. Version 7 is taken over version 6, but not over
    // 7 or 8.
    if (path !== join(this._folder, name) || candidate.versionCode <= this.installed.code)
      throw new HostError('update_rejected');
    this._download?.abort();
    if (!(await isPackage(path, candidate))) throw new HostError('apk_invalid');
    // The file is moved, not copied, and only after the check, because `_package` is the place for
    // checked packages.
    await rename(path, this._package);
    const map = BackgroundUpdateStatus.candidateMap(candidate);
    this._keep({ phase: 'ready', candidate: map, readyAt: Date.now(), errorCode: null });
  }

  /** Opens the installer for a package that is still the checked one. */
  async install(digest: unknown, version: unknown, allowSettings: boolean): Promise<string> {
    const candidate = this._candidate;
    if (this._kept.phase !== 'ready' || candidate?.sha256 !== digest || candidate?.versionCode !== version)
      throw new HostError('ready_missing');
    // The file may have gone or changed since it became ready, so it is checked again. If it
    // fails, the phase leaves `ready` and the package has to be fetched anew.
    if (!candidate || !(await isPackage(this._package, candidate))) {
      this._keep({ phase: 'error', readyAt: null, errorCode: 'file_missing' });
      throw new HostError('file_missing');
    }
    // Read once, so that the timer below acts on the answer that was given. Without permission and
    // without `allowSettings` nothing opens; with `allowSettings` the settings open, yet the
    // result is still `permission_required` and `install` has to be called again.
    const { installAllowed } = this.conditions;
    if (!installAllowed && !allowSettings) return 'permission_required';
    if (installAllowed) this._record('installer_handed_off', { isAttempt: true });
    this.onInstaller(true);
    // The installation is finished before `onInstaller(false)`, so whoever looks when the
    // installer goes already finds the new version.
    this._installer = setTimeout(() => {
      // In the settings the shopper grants what was missing.
      if (installAllowed) this.finishInstallation();
      this.conditions.installAllowed = true;
      this.onInstaller(false);
    }, this.conditions.installerMs);
    return installAllowed ? 'installer_opened' : 'permission_required';
  }

  /** The phone has installed the package: the next status speaks of the new version. */
  finishInstallation(): void {
    const candidate = this._candidate;
    if (!candidate || this._kept.phase !== 'ready') return;
    // Whoever can write here may have put another file in its place while the installer was open.
    if (!isPackageNow(this._package, candidate)) {
      rmSync(this._package, { force: true });
      this._keep({ phase: 'error', readyAt: null, errorCode: 'update_rejected' });
      return;
    }
    // Must be read while `installed` still names the old version, since the path is built from its
    // code.
    const { installedPath } = this;
    if (installedPath) rmSync(installedPath, { force: true });
    // Written before `_keep` below, which clears the candidate and changes the installed code that
    // `_record` reads.
    this._record('installed_version_observed');
    const installed = {
      sha256: candidate.sha256,
      code: candidate.versionCode,
      name: candidate.versionName,
      at: Math.max(buildSettings.releaseTime + 3600, Math.floor(Date.now() / 1000)),
    };
    // The new package becomes what `installedPath` finds for this version.
    renameSync(this._package, join(this._ownFolder, `installed-${installed.code}.apk`));
    this._received = 0;
    this._keep({
      installed,
      phase: 'idle',
      candidate: null,
      readyAt: null,
      outdatedSince: null,
      errorCode: null,
      etag: null,
    });
  }

  /** The shopper taps the notification of an update. */
  async tap(): Promise<void> {
    // Set before the call, so that an application opened only later still learns of the tap
    // through `consumeOpenRequest`, which answers true once however often she tapped.
    this._openRequested = true;
    await this._channels.invoke('zelvora/updates', 'notificationOpened').catch(() => undefined); // the application may be closed
  }

  /** The application could be used; told once of each version that this service has installed. */
  recordUsableLaunch(): void {
    const { code: versionCode, sha256 } = this.installed;
    // The version the phone began with has no `sha256`, so its launch isn't told.
    if (sha256 === undefined || this._kept.launched === versionCode) return;
    this._keep({ launched: versionCode });
    const target = { versionCode, sha256 };
    this.journal.record('first_usable_launch', target, versionCode, { outcome: 'succeeded' });
  }

  /** Writes down what the application does with the release itself. */
  recordManual(event: string, digest: unknown): void {
    // An event about a release that has been replaced meanwhile is dropped without an error.
    if (this._candidate?.sha256 !== digest) return;
    const isAttempt = event !== 'offer_displayed';
    // The new attempt begins before its event is recorded.
    if (event === 'update_attempted' && this._candidate) this.journal.beginAttempt(this._candidate);
    this._record(event, { isAttempt });
  }

  consumeOpenRequest(): boolean {
    const wasRequested = this._openRequested;
    this._openRequested = false;
    return wasRequested;
  }

  /**
   * The phase stays as stored; a download cut off here is found as `awaiting_network` by the next
   * constructor.
   */
  close(): void {
    clearTimeout(this._firstCheck);
    clearTimeout(this._installer);
    this._download?.abort();
  }

  private get _file(): string {
    return join(this._ownFolder, 'state.json');
  }

  /**
   * Unchecked bytes. They move to `_package` only after `isPackage` has agreed.
   */
  private get _partial(): string {
    return join(this._ownFolder, 'package.part');
  }

  private get _package(): string {
    return join(this._ownFolder, 'package.apk');
  }

  /**
   * Built anew on each call, so compare candidates by `sha256`, not by identity.
   */
  private get _candidate(): UpdateCandidate | undefined {
    const { candidate } = this._kept;
    return candidate ? BackgroundUpdateStatus.candidateFromMap(candidate) : undefined;
  }

  private get _isStale(): boolean {
    // A phone that has not checked yet counts from 0 and is therefore stale.
    return Date.now() - (this._kept.checkedAt ?? 0) > staleMs;
  }

  private get _isUnderWay(): boolean {
    return isOneOf(this._kept.phase, 'queued', 'downloading', 'verifying');
  }

  /** A package is on its way or has come; asking for a newer one leaves it alone. */
  private get _isBusy(): boolean {
    return this._isUnderWay || this._kept.phase === 'ready';
  }

  /** The shopper has stopped the download: only she begins it again. */
  private get _isStopped(): boolean {
    return isOneOf(this._kept.phase, 'paused', 'cancelled');
  }

  /** Writes down what happens to the release that the service is working on. */
  private _record(event: string, more?: Parameters<UpdateJournal['record']>[3]): void {
    this.journal.record(event, this._candidate, this.installed.code, more);
  }

  private _keep(changes: Partial<Kept>): void {
    Object.assign(this._kept, changes);
    writeState(this._file, this._kept);
  }

  private _learn(release: UpdateCandidate | undefined): void {
    const now = Date.now();
    const map = release ? BackgroundUpdateStatus.candidateMap(release) : null;
    const isNewer = release !== undefined && release.versionCode > this.installed.code;
    const outdatedSince = isNewer ? (this._kept.outdatedSince ?? now) : null;
    this._keep({ latest: map, checkedAt: now, outdatedSince });
    this.journal.record('update_checked', release, this.installed.code, { outcome: 'succeeded' });
    // A checked package stays until it is installed or found bad.
    if (this._kept.phase === 'ready') return;
    const before = this._candidate;
    // The same release isn't begun twice, nor against the shopper's will. A different one passes,
    // even after a pause or cancellation.
    if ((this._isBusy || this._isStopped) && before?.sha256 === release?.sha256) return;
    if (!isNewer) {
      this._keep({ phase: 'idle', candidate: null });
      return;
    }
    // The half file belongs to another package; clearing the etag makes `_fetch` start from 0.
    if (before?.sha256 !== release.sha256) {
      this._received = 0;
      this._keep({ etag: null });
    }
    // The candidate has to be kept before `_begin`, whose journal entries read it from there.
    this._keep({ phase: 'available', candidate: map });
    this._begin(release);
  }

  /** What has waited begins as soon as nothing is in its way any more. */
  private _goOn(): void {
    const candidate = this._candidate;
    const { phase, manifest } = this._kept;
    if (!candidate || manifest === null || !phase.startsWith('awaiting_')) return;
    // With the same obstacle nothing is written, however often `status` is asked. If the network
    // is back but space is short, `_begin` changes `awaiting_network` to `awaiting_space`.
    if (this._obstacle(candidate) !== phase) this._begin(candidate);
  }

  private _obstacle({ bytes, sha256 }: UpdateCandidate): Phase | undefined {
    const { metered, freeBytes } = this.conditions;
    if (!this._network.online) return 'awaiting_network';
    if (metered && this._acceptedSha !== sha256) return 'awaiting_metered_consent';
    // The whole package counts, even when half of it is already there: 20,000,000 bytes need
    // 1,093,741,824 free.
    return freeBytes < bytes + spareBytes ? 'awaiting_space' : undefined;
  }

  private _begin(candidate: UpdateCandidate): void {
    this._download?.abort();
    const obstacle = this._obstacle(candidate);
    if (obstacle) this._keep({ phase: obstacle, errorCode: null });
    else {
      this._keep({ phase: 'queued', errorCode: null });
      this.journal.beginAttempt(candidate);
      this._record('update_attempted', { isAttempt: true });
      const download = new AbortController();
      this._download = download;
      void this._fetch(candidate, download.signal).catch((error: unknown) => {
        // Whoever aborted has already decided on the phase, or a newer download owns it.
        if (download.signal.aborted) return;
        const errorCode = error instanceof HostError ? error.code : 'download_unavailable';
        const isBad = errorCode === 'apk_invalid';
        const details = isBad
          ? { stage: 'verification', reason: 'integrity' }
          : { stage: 'transport', reason: 'network' };
        this._record('download_failed', { isAttempt: true, outcome: 'failed', details });
        // Offline, the download is parked and `_goOn` takes it up again; an `error` waits for
        // `start` or another check.
        this._keep(this._network.online ? { phase: 'error', errorCode } : { phase: 'awaiting_network' });
      });
    }
  }

  private async _fetch(candidate: UpdateCandidate, signal: AbortSignal): Promise<void> {
    const { failure } = this.conditions;
    // Cleared before it is thrown, so it spoils one download only.
    this.conditions.failure = null;
    if (failure) throw new HostError(failure);
    const length = async () => {
      signal.throwIfAborted();
      return this._kept.etag === null ? 0 : lengthOf(this._partial);
    };
    await fetchInPieces({
      attempt: async () => {
        const start = await length();
        // A file that is already complete, as when the phone was switched off during verification,
        // goes straight to the check.
        if (start !== candidate.bytes) await this._receive(candidate, start, signal);
      },
      length,
    });
    signal.throwIfAborted();
    this._keep({ phase: 'verifying' });
    const isGood = await isPackage(this._partial, candidate);
    // Checking takes time, and a pause or cancellation in between must not be overwritten by
    // `ready` or an error.
    signal.throwIfAborted();
    if (!isGood) {
      // Otherwise the next attempt would build on the bad bytes.
      await rm(this._partial, { force: true });
      throw new HostError('apk_invalid');
    }
    // The rename comes before `ready` is kept, so the stored phase doesn't promise a package that
    // is not in place.
    await rename(this._partial, this._package);
    this._record('artifact_verified', { isAttempt: true, outcome: 'succeeded' });
    this._keep({ phase: 'ready', readyAt: Date.now(), etag: null });
  }

  private async _receive(candidate: UpdateCandidate, start: number, signal: AbortSignal): Promise<void> {
    let checkpoints: readonly number[] = [];
    await downloadPackage({
      network: this._network,
      candidate,
      file: this._partial,
      start,
      etag: this._kept.etag,
      // Given as a function, so that a changed speed can count during the download.
      bytesPerSecond: () => this.conditions.bytesPerSecond,
      signal,
      onBegin: (offset, etag) => {
        this._received = offset;
        this._keep({ phase: 'downloading', etag });
        this._record(offset > 0 ? 'download_resumed' : 'download_started', { isAttempt: true });
        // Marks already passed are left out: with 1000 bytes and an offset of 400, only 50 and 75
        // remain.
        checkpoints = [25, 50, 75].filter((percent) => offset < (candidate.bytes * percent) / 100);
      },
      onBytes: (received, speed) => {
        this._received = received;
        this._speed = speed;
        const isReached = (percent: number) => received >= (candidate.bytes * percent) / 100;
        for (const percent of checkpoints.filter(isReached))
          this._record('download_progress', { isAttempt: true, details: { progress_checkpoint: percent } });
        // Each mark is told once per connection; a jump from 400 to 800 of 1000 bytes tells 50 and
        // 75 together.
        checkpoints = checkpoints.filter((percent) => !isReached(percent));
      },
    });
    this._record('download_received', { isAttempt: true, outcome: 'succeeded' });
  }
}
