import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError, TimeoutError } from '../../base/errors.ts';
import { isOneOf } from '../../base/is-one-of.ts';
import { isJsonObject } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { within } from '../../base/time-limit.ts';
import {
  type ApplicationState,
  HostError,
  type HostValue,
  NoHandlerError,
  type Platform,
} from '../../platform/platform.ts';
import { spareMoment } from '../../toolkit/spare-moment.ts';
import { AndroidBackgroundUpdateBridge, type UpdateCall } from './android-background-update-bridge.ts';
import { BackgroundUpdateStatus, type UpdateCandidate } from './background-update-status.ts';
import { DistributionPolicy } from './distribution-policy.ts';
import { InstallerLaunch } from './installer-launch.ts';
import { LastOffer } from './last-offer.ts';
import { isInvalidArtifact, isSamePackage, RequestedInstall } from './requested-install.ts';
import { trustedManifestUri } from './update-addresses.ts';

/** What of the phone the controller needs. Without preferences no wish to install outlives a call. */
export type UpdateSurroundings = Pick<Platform, 'channels'> &
  Partial<Pick<Platform, 'preferences'>> & { readonly device?: Pick<Platform['device'], 'state'> };

/**
 * The phone's update service as the application sees it. Orders go out one after another; none fails towards its
 * caller: what went wrong is in `errorCode`.
 */
export class BackgroundUpdateController extends ChangeNotifier {
  status: BackgroundUpdateStatus;
  /** An order of the shopper's is being carried out. */
  busy = false;
  errorCode: string | undefined;
  /** A visit has begun, and the service has not answered yet. */
  visitPending = false;
  /** When the present visit began, in milliseconds since 1970. */
  visitStartedAt: number | undefined;
  /** A package was ready before this visit began: it must be installed now. */
  mandatoryUpdate = false;
  mandatoryCandidate: UpdateCandidate | undefined;

  private readonly _phone: UpdateSurroundings;
  private readonly _bridge: AndroidBackgroundUpdateBridge;
  private readonly _clock: Clock;
  private readonly _orders = new SerialChain();
  private readonly _requested: RequestedInstall;
  private readonly _installer: InstallerLaunch;
  private _pollTimer: Timer | undefined;
  private _foreground = true;
  private _leftApp = false;
  private _visitCount = 0;
  private _lastConfiguration: string | undefined;

  constructor(phone: UpdateSurroundings, clock: Clock = systemClock) {
    super();
    this._phone = phone;
    this._clock = clock;
    this._bridge = new AndroidBackgroundUpdateBridge(phone.channels);
    this._requested = new RequestedInstall(phone.preferences);
    this._installer = new InstallerLaunch({
      requested: this._requested,
      send: (...call) => this._send(...call),
      mayOpen: () => this._canPresent,
    });
    this.status = new BackgroundUpdateStatus({ phase: this._supported ? 'idle' : 'unsupported' });
    this._bridge.setNotificationOpenedHandler(() => this.refresh());
  }

  /** The shopper's wish that the installer opens by itself is kept for the present candidate. */
  get installRequested(): boolean {
    const { candidate } = this.status;
    return candidate !== undefined && this._requested.isFor(candidate);
  }

  /** The installer, or the settings that it needs, lie over the application or are about to. */
  get isHandingOver(): boolean {
    return this._installer.isUnderWay;
  }

  /** Now, as offers are dated: in milliseconds since 1970. */
  get offerTime(): number {
    return this._clock.now();
  }

  get downloadProgress(): number | undefined {
    return this.status.progress;
  }

  async check(): Promise<void> {
    await this._command('check');
  }

  async checkIfStale(): Promise<void> {
    await this._command('checkIfStale');
  }

  async pause(): Promise<void> {
    await this._command('pause');
  }

  async requestNotificationPermission(): Promise<void> {
    await this._command('requestNotificationPermission');
  }

  async openNotificationSettings(): Promise<void> {
    await this._command('openNotificationSettings');
  }

  /** Hands over a package that the application has prepared itself. */
  async adoptPrepared(path: string, candidate: UpdateCandidate): Promise<void> {
    await this._command('adoptPrepared', {
      path,
      candidate: BackgroundUpdateStatus.candidateMap(candidate),
    });
  }

  /** Downloads the candidate; the installer opens by itself once it is ready. */
  async download(confirmMetered: boolean): Promise<void> {
    await this._download('start', confirmMetered);
  }

  async resume(confirmMetered: boolean): Promise<void> {
    await this._download('resume', confirmMetered);
  }

  async cancelDownload(candidateSha256: string): Promise<void> {
    await this._queue(async () => {
      this.busy = true;
      this.notifyListeners();
      try {
        if (this.status.candidate?.sha256 === candidateSha256) await this._requested.forget();
        await this._snapshot();
        if (this.status.candidate?.sha256 !== candidateSha256) this.errorCode = 'candidate_changed';
        else if (this.status.verifiedReady) this.errorCode = 'update_already_ready';
        else {
          await this._send('cancel', { candidate_sha256: candidateSha256 });
          await this._snapshot();
        }
      } finally {
        this._endOrder();
      }
    });
  }

  /**
   * Opens the installer. "installer_opened" and "permission_required" are the phone's answers; "not_ready": no checked
   * package of the candidate is there; "unavailable": the installer is open already, or the application is not in front.
   */
  async install(): Promise<string> {
    if (this.isHandingOver) return 'unavailable';
    const { candidate } = this.status;
    const result = await this._queue(async () => {
      if (this.isHandingOver) return 'unavailable';
      this._beginOrder();
      try {
        await this._requested.forget();
        await this._snapshot();
        const { status } = this;
        if (candidate && status.verifiedReady && isSamePackage(status.candidate, candidate)) {
          await this._acknowledge(candidate);
          const launched = await this._installer.open(candidate);
          await this._snapshot();
          return launched;
        }
        this.errorCode = status.errorCode ?? 'apk_not_ready';
        this.notifyListeners();
        return 'not_ready';
      } finally {
        this._endOrder();
      }
    });
    return result ?? (this._supported ? 'failed' : 'unsupported');
  }

  /** Lets the installer open by itself when the running download of this release has ended. */
  async installAfterActiveDownload(candidate: UpdateCandidate): Promise<void> {
    await this._queue(async () => {
      if (this._requested.exists || this._installer.liesOver) return;
      await this._snapshot();
      const { status } = this;
      const isUnderWay = isOneOf(status.phase, 'queued', 'downloading', 'verifying', 'ready');
      if (!isSamePackage(status.candidate, candidate) || !status.enabled || status.errorCode !== undefined)
        return;
      if (!isUnderWay) return;
      await this._requested.keep(candidate);
      await this._snapshot();
    });
  }

  /** Tells the service what the application downloads itself. Nobody waits for it, and no failure matters. */
  async recordManualTransfer(candidateSha256: string, started: boolean): Promise<void> {
    const method = started ? 'recordManualDownloadStarted' : 'recordManualUpdateAttempt';
    await this._queue(async () => {
      await this._send(method, { candidate_sha256: candidateSha256 }).catch(() => undefined);
    });
  }

  /** Tells the service where the release manifest lies. */
  async configure(manifestUri: string | undefined, { enabled = true } = {}): Promise<void> {
    if (!this._supported || this.disposed) return;
    if (manifestUri !== undefined && !trustedManifestUri(manifestUri)) {
      this.errorCode = 'invalid_update_manifest';
      this.notifyListeners();
      return;
    }
    const configuration = {
      manifest_url: manifestUri ?? null,
      enabled: enabled && manifestUri !== undefined,
    };
    const wanted = JSON.stringify(configuration);
    if (wanted === this._lastConfiguration) return;
    this._lastConfiguration = wanted;
    await this._queue(async () => {
      try {
        await this._send('configure', configuration);
        await this._snapshot();
      } catch (error) {
        if (this._lastConfiguration === wanted) this._lastConfiguration = undefined;
        throw error;
      }
    });
  }

  /** The shopper has come to the application. What was ready before must be installed first. */
  async beginVisit(): Promise<void> {
    if (!this._supported || this.disposed) return;
    const visit = ++this._visitCount;
    const boundary = this._clock.now();
    this.visitStartedAt = boundary;
    this.visitPending = true;
    this.notifyListeners();
    await this._queue(async () => {
      try {
        await this._snapshot({ visit, visitBoundary: boundary });
      } finally {
        if (!this.disposed && visit === this._visitCount) {
          this.visitPending = false;
          this.notifyListeners();
        }
      }
    });
  }

  /** True once for each notification that was tapped. */
  async consumeOpenRequest(): Promise<boolean> {
    const wasRequested = await this._queue(async () => {
      const answer = await this._send('consumeOpenRequest');
      await this._snapshot();
      return answer === true;
    });
    return wasRequested ?? false;
  }

  async refresh(): Promise<void> {
    await this._queue(() => this._snapshot());
  }

  lifecycle(state: ApplicationState): void {
    if (this.disposed || !this._supported) return;
    if (state !== 'resumed') {
      this._foreground = false;
      this._pollTimer?.cancel();
      if (state === 'hidden' || state === 'paused') this._leftApp = true;
      return;
    }
    this._foreground = true;
    const isNewVisit = this._leftApp && !this._installer.liesOver;
    this._leftApp = false;
    this._installer.comeBack();
    void (isNewVisit ? this.beginVisit() : this.refresh());
  }

  override dispose(): void {
    if (this.disposed) return;
    super.dispose();
    this._pollTimer?.cancel();
    this._bridge.setNotificationOpenedHandler(undefined);
  }

  private get _supported(): boolean {
    return DistributionPolicy.current.directUpdates;
  }

  private get _canPresent(): boolean {
    return !this.disposed && this._foreground && (this._phone.device?.state ?? 'resumed') === 'resumed';
  }

  /** Carries an order out after those before it; nothing when it failed or was not carried out. */
  private _queue<T>(order: () => Promise<T>): Promise<T | undefined> {
    return this._orders.run(async () => {
      if (this.disposed || !this._supported) return undefined;
      try {
        return await order();
      } catch (error) {
        this.errorCode = codeOf(error);
        this.notifyListeners();
        this._schedulePoll();
        return undefined;
      }
    });
  }

  private _send(...call: UpdateCall): Promise<HostValue> {
    return within(this._clock, 30_000, this._bridge.invoke(...call), 'The update service is silent');
  }

  private _beginOrder(): void {
    this.busy = true;
    this.errorCode = undefined;
    this.notifyListeners();
  }

  private _endOrder(): void {
    this.busy = false;
    this.notifyListeners();
  }

  private async _command(...call: UpdateCall): Promise<void> {
    await this._queue(async () => {
      this._beginOrder();
      try {
        if (call[0] === 'pause') await this._requested.forget();
        await this._send(...call);
        if (call[0] === 'adoptPrepared') {
          const adopted = BackgroundUpdateStatus.candidateFromMap(call[1].candidate);
          await this._requested.keep(adopted);
          await this._acknowledge(adopted);
        }
        await this._snapshot();
      } finally {
        this._endOrder();
      }
    });
  }

  private async _download(method: 'start' | 'resume', confirmMetered: boolean): Promise<void> {
    const { candidate } = this.status;
    await this._queue(async () => {
      this._beginOrder();
      try {
        await this._snapshot();
        if (!candidate || !isSamePackage(this.status.candidate, candidate) || this.status.verifiedReady) {
          this.errorCode = 'candidate_changed';
          this.notifyListeners();
          return;
        }
        await this._send(method, { confirm_metered: confirmMetered, candidate_sha256: candidate.sha256 });
        await this._requested.keep(candidate);
        await this._acknowledge(candidate);
        await this._snapshot();
      } finally {
        this._endOrder();
      }
    });
  }

  private async _snapshot({
    visit,
    visitBoundary,
  }: {
    visit?: number;
    visitBoundary?: number;
  } = {}): Promise<void> {
    const answer = await this._send('status');
    if (this.disposed || (visit !== undefined && visit !== this._visitCount)) return;
    if (!isJsonObject(answer)) throw new FormatError('Missing native update status');
    const status = BackgroundUpdateStatus.fromMap(answer);
    this.status = status;
    this.errorCode = status.errorCode;
    if (this.mandatoryCandidate) {
      const isInstalled = status.installedVersionCode >= this.mandatoryCandidate.versionCode;
      if (isInstalled || isInvalidArtifact(status)) this._demand(undefined);
    }
    const { readyAt = Number.POSITIVE_INFINITY } = status;
    if (visitBoundary !== undefined && status.verifiedReady && readyAt <= visitBoundary)
      this._demand(status.candidate);
    await this._installRequested();
    this.notifyListeners();
    this._schedulePoll();
  }

  /** The shopper may have asked for it before the package was there. */
  private async _installRequested(): Promise<void> {
    if (this.disposed || this._visitCount === 0) return;
    try {
      const result = await this._installer.openRequested(this.status);
      if (result !== undefined && result !== 'installer_opened' && result !== 'permission_required')
        this.errorCode ??= 'installer_unavailable';
    } catch (error) {
      this.errorCode = error instanceof HostError ? error.code : 'installer_unavailable';
    }
  }

  private _demand(candidate: UpdateCandidate | undefined): void {
    this.mandatoryUpdate = candidate !== undefined;
    this.mandatoryCandidate = candidate;
  }

  private _schedulePoll(): void {
    this._pollTimer?.cancel();
    if (this.disposed || !this._foreground || !this._supported || this._visitCount === 0) return;
    const { candidate, verifiedReady, phase } = this.status;
    const isAtRest = !candidate || verifiedReady || isOneOf(phase, 'idle', 'paused', 'cancelled');
    this._pollTimer = this._clock.after(isAtRest ? 15_000 : 2000, () => void this._poll(isAtRest));
  }

  /** A service at rest can wait until the screen rests too; the shopper follows one at work. */
  private async _poll(isAtRest: boolean): Promise<void> {
    const timer = this._pollTimer;
    if (isAtRest) await spareMoment();
    // Somebody else may have looked meanwhile.
    if (this._foreground && timer === this._pollTimer) await this.refresh();
  }

  /** The shopper has seen this release: nothing offers it to her again for a while. */
  private async _acknowledge({ versionCode }: UpdateCandidate): Promise<void> {
    const { preferences } = this._phone;
    const last = preferences && new LastOffer(preferences);
    if (last && (last.versionCode ?? 0) <= versionCode) await last.keep(versionCode, this.offerTime);
  }
}

function codeOf(error: unknown): string {
  if (error instanceof HostError) return error.code;
  if (error instanceof NoHandlerError) return 'update_service_unavailable';
  if (error instanceof FormatError) return 'invalid_update_status';
  return error instanceof TimeoutError ? 'update_status_timeout' : 'update_service_failed';
}
