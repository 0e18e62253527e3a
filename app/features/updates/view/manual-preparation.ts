/*
 * Takes one offered package from the shopper's request to the update service: the background
 * controller is paused, missing patches are looked up in the manifest, the package is fetched, and
 * its path goes to `adoptPrepared`. After each wait `prepare` checks that its run is still the
 * current one and the screen still mounted, because both can change meanwhile. `cancel` and
 * `dispose` end the run, so late results are dropped. The screen reads the public fields and is
 * told when they change during a transfer.
 */
import type { Clock } from '../../../base/clock.ts';
import { Generation, type Run } from '../../../base/generation.ts';
import { Uri } from '../../../base/uri.ts';
import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { UpdateCandidate } from '../background-update-status.ts';
import type { UpdateProgress, UpdateService } from '../update-service.ts';
import { TransferRate } from './transfer-rate.ts';
import type { TransferWindow } from './transfer-window.ts';
import { updateErrorText } from './update-error-text.ts';
import type { UpdateNotices } from './update-notices.ts';

type Service = Pick<UpdateService, 'check' | 'prepare' | 'cancel' | 'discardPartial'>;

/** The screen on which the shopper follows it. */
interface Screen {
  readonly controller: Readonly<BackgroundUpdateController>;
  readonly isMounted: boolean;
  /**
   * Read again after the waits, since the screen may offer another release by then.
   */
  readonly candidate: UpdateCandidate | undefined;
  readonly ready: boolean;
  readonly window: Pick<TransferWindow, 'want'>;
  notifyListeners(): void;
}

interface ManualPreparationOptions {
  readonly notices: UpdateNotices;
  readonly clock: Clock;
  /** Where releases are announced. */
  readonly manifestUri: string | undefined;
  readonly createService: () => Service;
}

/** A package that the application itself fetches, from a small patch where one fits, and hands to the update service. */
export class ManualPreparation {
  active = false;
  /** The shopper has stopped it; what has arrived is kept. */
  paused = false;
  progress: UpdateProgress | undefined;
  candidate: UpdateCandidate | undefined;
  readonly rate: TransferRate;
  private readonly _screen: Screen;
  private readonly _options: ManualPreparationOptions;
  /** Each preparation is one, and each cancel ends it. */
  private readonly _runs = new Generation();
  /**
   * Made on first need and then kept, so that `cancel` reaches the same service that is fetching.
   */
  private _service: Service | undefined;

  constructor(screen: Screen, options: ManualPreparationOptions) {
    this._screen = screen;
    this._options = options;
    this.rate = new TransferRate(options.clock, () => {
      if (screen.isMounted && this.active) screen.notifyListeners();
    });
  }

  /** Ends when another preparation begins, or this one is cancelled. */
  get run(): Run {
    return this._runs.join();
  }

  async prepare(offered: UpdateCandidate): Promise<void> {
    const { _screen: screen } = this;
    const { controller } = screen;
    const { notices } = this._options;
    const { sha256 } = offered;
    // Begun before anything is awaited, so an earlier preparation that is still waiting finds
    // itself stale.
    const run = this._runs.next();
    const isStale = () => !screen.isMounted || run.stale;
    if (screen.candidate?.sha256 !== sha256) {
      notices.fail(updateErrorText('candidate_changed'));
      return;
    }
    try {
      await controller.pause();
      // The return of `pause` is not enough: unless the phase is 'paused', nothing is fetched. The
      // finally block still runs and tells the screen.
      if (isStale() || screen.ready || controller.status.phase !== 'paused') return;
      this.active = true;
      screen.window.want(sha256);
      this.paused = false;
      this.candidate = offered;
      this.progress = undefined;
      this.rate.reset();
      notices.forget();
      // Gives undefined when the release has changed; the shopper has been told there, so the
      // return below is silent.
      const candidate = await this._complete(offered);
      if (!candidate || isStale() || screen.candidate?.sha256 !== sha256) return;
      // The same package by its sha256, but possibly with the patches that the offer lacked.
      this.candidate = candidate;
      const path = await this._fetch(candidate, isStale);
      if (isStale() || screen.candidate?.sha256 !== sha256) return;
      await controller.adoptPrepared(path, candidate);
      // A handover that returns without throwing counts as success only while the controller holds
      // no error code.
      if (!isStale() && controller.errorCode === undefined)
        notices.tell('فایل بررسی شد و برای نصب آماده است.');
    } catch {
      // A fetch that fails because it was cancelled is stale by now and shows no failure.
      if (!isStale()) notices.fail('دریافت یا بررسی فایل کامل نشد. بخش دریافت‌شده برای ادامه حفظ می‌شود.');
    } finally {
      // A stale run leaves these fields alone, since they may already belong to a newer
      // preparation.
      if (!isStale()) {
        this.rate.reset();
        this.active = false;
        screen.notifyListeners();
      }
    }
  }

  /** Stops it; what has arrived stays. */
  cancel({ paused = false } = {}): void {
    // Ended before the service is cancelled, so whatever the interrupted fetch still reports or
    // throws meets a stale run. Progress and candidate stay for display until `forget`.
    this._runs.end();
    this.paused = paused;
    this.rate.reset();
    this._service?.cancel();
    this.active = false;
    this._screen.notifyListeners();
  }

  /** Deletes what has arrived. */
  async discardPartial(candidate: UpdateCandidate): Promise<void> {
    // Can be called before any preparation, so the service may have to be made here.
    this._service ??= this._options.createService();
    await this._service.discardPartial(candidate);
  }

  /**
   * Clears what is shown of the last preparation; it does not stop a running one.
   */
  forget(): void {
    this.progress = undefined;
    this.paused = false;
    this.candidate = undefined;
  }

  dispose(): void {
    this._runs.end();
    this.rate.reset();
    // The screen is not told here, unlike in `cancel`.
    if (this.active) this._service?.cancel();
  }

  /** The offer with its patches, which the update service may not have told; nothing when it is another one by now. */
  private async _complete(offered: UpdateCandidate): Promise<UpdateCandidate | undefined> {
    this._service ??= this._options.createService();
    const { manifestUri } = this._options;
    // The offer goes back unchanged when there is no manifest address, when the address has no
    // scheme, or when patches are known already.
    if (manifestUri === undefined || !Uri.parse(manifestUri)?.scheme || offered.deltas.length > 0)
      return offered;
    // Taken before the wait, so that afterwards it shows whether this preparation was replaced or
    // cancelled.
    const { run } = this;
    const announced = await this._service.check(manifestUri);
    // Only the sha256 decides that it is the same release; the announced form is returned because
    // it may list patches.
    if (announced?.sha256 === offered.sha256) return announced;
    if (!run.stale) this._options.notices.fail(updateErrorText('candidate_changed'));
    return undefined;
  }

  /** Gives the path of the finished package. */
  private _fetch(candidate: UpdateCandidate, isStale: () => boolean): Promise<string> {
    const { controller } = this._screen;
    const count = (hasStarted: boolean) =>
      void controller.recordManualTransfer(candidate.sha256, hasStarted).catch(() => undefined); // it only counts
    // A transfer is recorded with false at its start and once more with true at the first event
    // that wrote bytes. A failure to record does not disturb the fetch.
    count(false);
    let hasStarted = false;
    this._service ??= this._options.createService();
    return this._service.prepare(candidate, (event) => {
      if (isStale()) return;
      if (event.wroteBytes && !hasStarted) {
        hasStarted = true;
        count(true);
      }
      // Must come before `progress` is replaced, because the rate is given both the new event and
      // the one before it.
      this.rate.observe(event, this.progress);
      this.progress = event;
      this._screen.notifyListeners();
    });
  }
}
