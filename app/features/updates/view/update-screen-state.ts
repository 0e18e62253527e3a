import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import { isOneOf } from '../../../base/is-one-of.ts';
import type { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { Place } from '../../../toolkit/pages/view-place.ts';
import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { BackgroundUpdateStatus, UpdateCandidate } from '../background-update-status.ts';
import { DistributionPolicy } from '../distribution-policy.ts';
import type { UpdateEventSync } from '../update-event-sync.ts';
import type { UpdateProgress, UpdateService } from '../update-service.ts';
import { type ConnectionQuestion, confirmConnection } from './confirm-connection.ts';
import { discardDownload } from './discard-download.ts';
import { ManualPreparation } from './manual-preparation.ts';
import { SeenOffers } from './seen-offers.ts';
import type { TransferRate } from './transfer-rate.ts';
import { TransferWindow } from './transfer-window.ts';
import { lostLine, updateErrorText } from './update-error-text.ts';
import { UpdateNotices } from './update-notices.ts';

/** What stays free on the phone after a download. */
const reserve = 1024 ** 3;

export interface UpdateScreenOptions {
  /** Where releases are announced. */
  readonly manifestUri: string | undefined;
  readonly controller: Readonly<BackgroundUpdateController>;
  /** The controller belongs to the screen alone, and must be told of `manifestUri`. */
  readonly ownsController: boolean;
  readonly mandatory: boolean;
  /** The package that the shopper has already accepted elsewhere. */
  readonly selectedSha: string | undefined;
}

/** What lies around the screen. */
export interface UpdateScreenSurroundings {
  readonly context: ViewContext;
  readonly place: Pick<Place, 'mayAnimate' | 'applicationState'>;
  readonly feedback: ZvNativeFeedback;
  readonly clock: Clock;
  readonly createService: () => Pick<UpdateService, 'check' | 'prepare' | 'cancel' | 'discardPartial'>;
  /** Who hears which offers were seen, if the shopper allows that. */
  readonly events: () => UpdateEventSync | undefined;
  /** Nothing when the question was merely left. */
  readonly askConnection: (question: ConnectionQuestion) => Promise<boolean | undefined>;
  readonly askDiscard: (fileName: string) => Promise<boolean | undefined>;
}

const mostLostChecks = 3;

/**
 * What the update screen shows and does. A package comes by one of two roads: the phone's update service fetches it,
 * also while the application is closed, or the application prepares it itself, from a small patch where one fits.
 */
export class UpdateScreenState extends ChangeNotifier {
  readonly controller: Readonly<BackgroundUpdateController>;
  checking = false;
  checkedIdle = false;
  discarding = false;
  readonly window: TransferWindow;
  private readonly _options: UpdateScreenOptions;
  private readonly _around: UpdateScreenSurroundings;
  private readonly _notices = new UpdateNotices(this);
  private readonly _manual: ManualPreparation;
  private readonly _seenOffers: SeenOffers;
  /** So often in a row the shop could not be asked for its newest release. */
  private _lostChecks = 0;
  /** What the shopper has tapped is about to begin. */
  private _isBeginning = false;

  constructor(options: UpdateScreenOptions, around: UpdateScreenSurroundings) {
    super();
    this.controller = options.controller;
    this._options = options;
    this._around = around;
    this.window = new TransferWindow(this, around.feedback);
    this._manual = new ManualPreparation(this, {
      notices: this._notices,
      clock: around.clock,
      manifestUri: options.manifestUri,
      createService: around.createService,
    });
    this._seenOffers = new SeenOffers({
      events: around.events,
      isSeen: (sha256) =>
        this.isTopmost && around.place.mayAnimate && this.isInForeground && this.candidate?.sha256 === sha256,
    });
  }

  get status(): BackgroundUpdateStatus {
    return this.controller.status;
  }

  get candidate(): UpdateCandidate | undefined {
    const candidate = this.controller.mandatoryCandidate ?? this.status.candidate;
    return candidate && this.status.installedVersionCode < candidate.versionCode ? candidate : undefined;
  }

  get ready(): boolean {
    return this.status.verifiedReady;
  }

  get required(): boolean {
    return this._options.mandatory || this.controller.mandatoryUpdate;
  }

  get transferring(): boolean {
    return this.manualActive || isOneOf(this.status.phase, 'downloading', 'verifying', 'queued');
  }

  get isDirect(): boolean {
    return DistributionPolicy.current.directUpdates;
  }

  /** A small patch leads from the installed version to the offered one. */
  get offersDelta(): boolean {
    const { installedVersionCode } = this.status;
    const deltas = this.candidate?.deltas ?? [];
    return this.isDirect && deltas.some((delta) => delta.fromVersionCode === installedVersionCode);
  }

  /** The application itself is preparing a package. */
  get manualActive(): boolean {
    return this._manual.active;
  }

  get manualProgress(): UpdateProgress | undefined {
    return this._manual.progress;
  }

  get manualCandidate(): UpdateCandidate | undefined {
    return this._manual.candidate;
  }

  get manualRate(): TransferRate {
    return this._manual.rate;
  }

  /** The shopper has paused what the application was fetching itself. */
  get resumesManual(): boolean {
    const { candidate, manualCandidate } = this;
    const isSame = manualCandidate !== undefined && manualCandidate.sha256 === candidate?.sha256;
    return this._manual.paused && this.status.phase === 'paused' && isSame;
  }

  get compared(): boolean {
    const { checkedAt, installedVersionCode, latest } = this.status;
    return (this.checkedIdle || checkedAt !== undefined) && installedVersionCode >= 1 && latest !== undefined;
  }

  get equal(): boolean {
    return this.compared && this.status.installedVersionCode === this.status.latest?.versionCode;
  }

  get ahead(): boolean {
    const { latest, installedVersionCode } = this.status;
    return this.compared && latest !== undefined && latest.versionCode < installedVersionCode;
  }

  /** How many bytes must be freed before the download; nothing when the free space is unknown. */
  get spaceShortfall(): number | undefined {
    const { freeBytes, downloadedBytes } = this.status;
    if (freeBytes === undefined) return undefined;
    const size = this.candidate?.bytes ?? 0;
    const remaining = Math.min(size, Math.max(0, size - downloadedBytes));
    return Math.min(size + reserve + 1, Math.max(0, Math.max(remaining, 1) + reserve - freeBytes));
  }

  get isBusy(): boolean {
    return this.controller.busy || this.checking || this.discarding || !this.isDirect;
  }

  /** What has come of the last touch; of a package that waits for its installation, only as long as it does. */
  get info(): string | undefined {
    return this._notices.info;
  }

  get errorText(): string | undefined {
    const { errorCode } = this.controller;
    return this._notices.failure ?? (errorCode === undefined ? undefined : updateErrorText(errorCode));
  }

  get isMounted(): boolean {
    return this._around.context.mounted && !this.disposed;
  }

  /** Nothing lies over the screen. */
  get isTopmost(): boolean {
    return !this.disposed && this._around.context.isCurrent;
  }

  get isInForeground(): boolean {
    return this._around.place.applicationState === 'resumed';
  }

  /** The phone had no network. A release that can't be read with one either is for the shopper to look for. */
  get isCutOff(): boolean {
    const { phase, connected } = this.status;
    return (
      phase !== 'unsupported' && (!connected || (this._lostChecks > 0 && this._lostChecks <= mostLostChecks))
    );
  }

  async heal(): Promise<void> {
    await this.controller.refresh();
    if (this.isMounted && this.status.connected && this._lostChecks > 0) await this.check();
    this.notifyListeners();
  }

  async start(): Promise<void> {
    const { ownsController, manifestUri, selectedSha } = this._options;
    try {
      if (ownsController && manifestUri !== undefined)
        await this.controller.configure(manifestUri, { enabled: true });
      await this.controller.refresh();
      if (!this.isMounted) return;
      this.notifyListeners();
      if (selectedSha !== undefined && this._isSelected(selectedSha)) {
        afterFrame(() => {
          if (this.isMounted && this._isSelected(selectedSha)) void this.download(selectedSha);
        });
      }
      if (!this.candidate && !this.required && this.status.checkedAt === undefined) await this.check();
    } catch {
      this._notices.fail('وضعیت فایل دریافت نشد. دوباره بررسی کنید.');
    }
  }

  /** Called whenever the screen has been drawn. */
  drawn(): void {
    this._seenOffers.drawn(this.candidate?.sha256);
    this.window.sync();
  }

  async check(): Promise<void> {
    if (this.checking) return;
    this.checking = true;
    this._notices.forget();
    try {
      await this.controller.check();
      const { errorCode } = this.controller;
      this.checkedIdle = errorCode === undefined && this.status.phase === 'idle';
      this._lostChecks = lostLine.test(errorCode ?? '') ? this._lostChecks + 1 : 0;
    } catch {
      this._notices.fail('ارتباط با سرور به‌روزرسانی برقرار نشد. دوباره تلاش کنید.');
    } finally {
      this.checking = false;
      this.notifyListeners();
    }
  }

  /** Lets the phone's update service fetch the package. */
  async download(selectedSha?: string): Promise<void> {
    const { candidate } = this;
    if (!candidate) return;
    const isWanted = () => selectedSha === undefined || this._isSelected(selectedSha);
    const confirmed = await this._begin(() => this._confirmConnection(candidate, { isWanted }));
    if (!confirmed || !this.isMounted || !isWanted()) return;
    const { meteredConsent, sha256 } = confirmed;
    if (this.candidate?.sha256 !== sha256) {
      this._notices.fail(updateErrorText('candidate_changed'));
      return;
    }
    this._notices.forget();
    this._around.context.device?.haptic('selection');
    try {
      if (this.status.candidate?.sha256 !== sha256 || this.ready) {
        this._notices.fail(updateErrorText('candidate_changed'));
        return;
      }
      this.window.want(sha256);
      await (this.status.phase === 'paused'
        ? this.controller.resume(meteredConsent)
        : this.controller.download(meteredConsent));
      if (this.isMounted && !this.transferring) this.window.hide();
    } catch {
      this.window.hide();
      this._notices.fail('آغاز دریافت کامل نشد. اتصال و فضای آزاد را دوباره بررسی کنید.');
    }
  }

  /** Prepares the package here and hands it to the update service. */
  async prepareManually(): Promise<void> {
    const { candidate } = this;
    if (!candidate) return;
    const { run } = this._manual;
    const confirmed = await this._begin(() => this._confirmConnection(candidate, { allNetworks: true }));
    if (confirmed && this.isMounted && !run.stale) await this._manual.prepare(candidate);
  }

  /** Stops the transfer; what has arrived stays. */
  pause(): void {
    if (this.manualActive) this._manual.cancel({ paused: true });
    else void this.controller.pause();
  }

  async install(): Promise<void> {
    if (this.controller.isHandingOver) return; // one more tap before the installer's window is seen
    this._notices.forget();
    this._around.context.device?.haptic('medium');
    try {
      const result = await this._begin(() => this.controller.install());
      if (!this.isMounted || result === undefined) return;
      this._notices.tell(
        result === 'permission_required'
          ? 'اجازهٔ نصب را در تنظیمات Android فعال کنید و به همین صفحه برگردید. فایل آماده است.'
          : result === 'installer_opened'
            ? 'نصب را در پنجرهٔ Android تأیید کنید. اگر آن را بستید، دکمهٔ نصب همچنان در دسترس است.'
            : 'پنجرهٔ نصب باز نشد. دوباره تلاش کنید.',
      );
    } catch {
      this._notices.fail('آماده‌سازی نصب کامل نشد. وضعیت فایل را دوباره بررسی کنید.');
    }
  }

  /** Gives the download up and deletes what has arrived, once the shopper has confirmed it. */
  async discard(): Promise<void> {
    const { candidate } = this;
    if (!candidate || this.ready || this.discarding) return;
    this.discarding = true;
    this.notifyListeners();
    try {
      this.window.hide();
      const { _manual: manual, _notices: notices, _around: around } = this;
      await discardDownload(this, candidate, { manual, notices, around });
    } catch {
      this._notices.fail('لغو دریافت کامل نشد. دوباره وضعیت را بررسی کنید.');
    } finally {
      this.discarding = false;
      this.notifyListeners();
    }
  }

  override dispose(): void {
    if (this.disposed) return;
    this.window.hide();
    this._manual.dispose();
    if (this._options.ownsController) this.controller.dispose();
    super.dispose();
  }

  /** The second tap of an impatient finger begins nothing. */
  private async _begin<T>(work: () => Promise<T>): Promise<T | undefined> {
    if (this._isBeginning) return undefined;
    this._isBeginning = true;
    try {
      return await work();
    } finally {
      this._isBeginning = false;
    }
  }

  private _confirmConnection(
    candidate: UpdateCandidate,
    choice: { allNetworks?: boolean; isWanted?: () => boolean },
  ) {
    const { _notices: notices, _around: around } = this;
    return confirmConnection(this, candidate, { notices, ask: around.askConnection, ...choice });
  }

  /** The offer that the shopper accepted elsewhere is still the one, and may begin at once. */
  private _isSelected(sha256: string): boolean {
    const { status, controller, candidate } = this;
    return (
      this._options.selectedSha === sha256 &&
      this.isDirect &&
      status.enabled &&
      (status.phase === 'available' || status.phase === 'awaitingMeteredConsent') &&
      status.errorCode === undefined &&
      controller.errorCode === undefined &&
      !controller.busy &&
      !this.required &&
      !this.ready &&
      !this.transferring &&
      status.installedVersionCode > 0 &&
      candidate?.sha256 === sha256 &&
      this.isTopmost &&
      this.isInForeground
    );
  }
}
