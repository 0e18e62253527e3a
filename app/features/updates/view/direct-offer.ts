/*
 * Decides when a new release is put before the shopper and carries out the answer. Changes of the
 * controller, the page stack or the settings lead to `schedule`, which looks one frame later. A
 * release that is due is shown and noted as the last offer; a yes starts the download, or asks for
 * the installation once the running one is done. One flag keeps a single look pending, another a
 * single dialog open, and the end of a dialog asks for a new look. Nothing is offered before
 * `attach`.
 */
import type { Preferences } from '../../../platform/platform.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import type { Place } from '../../../toolkit/pages/view-place.ts';
import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { BackgroundUpdateStatus, UpdateCandidate } from '../background-update-status.ts';
import { DistributionPolicy } from '../distribution-policy.ts';
import { LastOffer } from '../last-offer.ts';

const day = 86_400_000;
/**
 * `ready` is not among these phases, because it counts only together with `verifiedReady`.
 */
const offered: readonly string[] = [
  'available',
  'awaitingMeteredConsent',
  'queued',
  'downloading',
  'verifying',
];

/** The release that may be offered as the update service stands. */
function directOffer(status: BackgroundUpdateStatus): UpdateCandidate | undefined {
  const { candidate, latest, installedVersionCode: installed, phase } = status;
  // An installed code of 0 or less gives nothing to compare with. With 120 installed, a candidate
  // of 120 is no offer and 121 is.
  if (!status.enabled || installed <= 0 || !candidate || candidate.versionCode <= installed) return undefined;
  if (status.errorCode !== undefined || status.openRequested) return undefined;
  // `latest` may be absent. If it is there, version and digest must both agree, so a candidate
  // that has been overtaken is not offered.
  if (latest && !isSameRelease(latest, candidate)) return undefined;
  return offered.includes(phase) || (phase === 'ready' && status.verifiedReady) ? candidate : undefined;
}

function isSameRelease(a: UpdateCandidate, b: UpdateCandidate): boolean {
  return a.versionCode === b.versionCode && a.sha256 === b.sha256;
}

/** The package still has to be fetched, and waits for the shopper's word. */
export function awaitsDownload({ phase }: BackgroundUpdateStatus): boolean {
  return phase === 'available' || phase === 'awaitingMeteredConsent';
}

export interface DirectOfferSettings {
  /** The shopper uses the store, and nothing is in the way. */
  readonly enabled: boolean;
  readonly preferences: Preferences;
  readonly controller: Readonly<BackgroundUpdateController>;
  /** Opens the update page, which begins to download the package with this digest. */
  readonly onDownload: (sha256: string) => Promise<void>;
}

/** Offers each release once in a visit, and not again within a day; never an older one than was offered before. */
export class DirectUpdateOfferState {
  private _settings: DirectOfferSettings;
  private readonly _navigator: PageStackController;
  private readonly _place: Pick<Place, 'applicationState'>;
  private readonly _show: (candidate: UpdateCandidate) => StackRoute<boolean>;
  private _attached = false;
  private _scheduled = false;
  private _presenting = false;
  private _route: StackRoute<boolean> | undefined;
  /**
   * What was presented last and in which visit, held in memory alone: within a visit this rules
   * whatever the preferences give back.
   */
  private _offeredVersion = 0;
  private _offeredVisit: number | undefined;

  constructor(
    settings: DirectOfferSettings,
    navigator: PageStackController,
    place: Pick<Place, 'applicationState'>,
    show: (candidate: UpdateCandidate) => StackRoute<boolean>,
  ) {
    this._settings = settings;
    this._navigator = navigator;
    this._place = place;
    this._show = show;
  }

  get controller(): Readonly<BackgroundUpdateController> {
    return this._settings.controller;
  }

  /** Begins to watch. Returns the function that ends that. */
  attach(): () => void {
    this._attached = true;
    this._settings.controller.addListener(this.schedule);
    this._navigator.addListener(this.schedule);
    this.schedule();
    return () => {
      // A look already planned for the next frame still runs, finds this false and does nothing.
      this._attached = false;
      this._settings.controller.removeListener(this.schedule);
      this._navigator.removeListener(this.schedule);
      this._dismiss();
    };
  }

  update(settings: DirectOfferSettings): void {
    const { controller } = this._settings;
    const isOther = settings.controller !== controller;
    // Set before `schedule`, which judges by the new settings; the old controller stays in the
    // local above so that its listener can be taken off.
    this._settings = settings;
    if (isOther || !settings.enabled) this._dismiss();
    // Before `attach` there is no listener to move; `attach` adds it to the controller of that
    // moment.
    if (isOther && this._attached) {
      controller.removeListener(this.schedule);
      settings.controller.addListener(this.schedule);
    }
    this.schedule();
  }

  /** Looks after the next frame whether there is something to offer. */
  readonly schedule = (): void => {
    // Many notices within one frame lead to one look. While an offer is on screen none is planned;
    // `_present` calls this again when it ends.
    if (this._scheduled || this._presenting || !this._isEligible) return;
    this._scheduled = true;
    afterFrame(() => {
      this._scheduled = false;
      // A frame has passed, so eligibility is asked again, and only now whether the store is in
      // front.
      if (this._presenting || !this._isEligible || !this._isInFront) return;
      const candidate = this._dueOffer();
      if (candidate) void this._present(candidate);
    });
  };

  /** The release that was presented is still the one to offer. */
  isSameTarget(candidate: UpdateCandidate, controller: Readonly<BackgroundUpdateController>): boolean {
    const { enabled, controller: present } = this._settings;
    // The phase may change under the dialog: a release that goes from `available` to `downloading`
    // is still the same target.
    const offer = directOffer(controller.status);
    return (
      this._attached &&
      enabled &&
      present === controller &&
      !controller.mandatoryUpdate &&
      !controller.installRequested &&
      offer !== undefined &&
      isSameRelease(offer, candidate)
    );
  }

  private get _isEligible(): boolean {
    const { enabled, controller } = this._settings;
    return (
      this._attached &&
      enabled &&
      this._place.applicationState === 'resumed' &&
      DistributionPolicy.current.directUpdates &&
      !controller.busy &&
      !controller.visitPending &&
      !controller.installRequested &&
      !controller.mandatoryUpdate &&
      controller.errorCode === undefined
    );
  }

  /** Nothing lies over the store. */
  private get _isInFront(): boolean {
    const { top } = this._navigator;
    return top.isFirst && top.isCurrent;
  }

  private _dueOffer(): UpdateCandidate | undefined {
    const { controller, preferences } = this._settings;
    const { visitStartedAt: visit } = controller;
    const candidate = directOffer(controller.status);
    if (!candidate || visit === undefined) return undefined;
    const { versionCode } = candidate;
    // After 121 in this visit, 120 and 121 are held back, while 122 may still come.
    if (this._offeredVisit === visit && this._offeredVersion >= versionCode) return undefined;
    const { versionCode: last, at } = new LastOffer(preferences);
    // With 119 stored, 120 is due at once, whatever the date; with 121 stored it is not offered at
    // all.
    if (last === undefined || last < versionCode) return candidate;
    if (last > versionCode) return undefined;
    // A moment in the future, as after the clock was set back, would give a negative age and hold
    // the release back until a day after that moment.
    if (at === undefined || at < 1 || at > controller.offerTime) {
      // Nobody knows when it was: the day begins now.
      void this._record(versionCode);
      return undefined;
    }
    // Counted from the start of the visit: one that began 23 hours after the last offer gets none,
    // one that began exactly 24 hours after it does.
    return visit - at < day ? undefined : candidate;
  }

  private async _present(candidate: UpdateCandidate): Promise<void> {
    const { controller } = this._settings;
    // Set before the dialog opens, because the stack may notify meanwhile and `schedule` must find
    // the flag.
    this._presenting = true;
    this._offeredVersion = candidate.versionCode;
    this._offeredVisit = controller.visitStartedAt;
    try {
      // The offer is noted as soon as it is shown, so it counts even if no answer ever comes.
      this._route = this._show(candidate);
      void this._record(candidate.versionCode);
      const isAccepted = (await this._route.result) === true;
      if (!this.isSameTarget(candidate, controller)) return;
      // Anything but true means later, and the day then counts from the answer. A yes is checked
      // once more: if the application has left the front or a page lies over the store, it leads
      // to nothing.
      if (!isAccepted) await this._record(candidate.versionCode);
      else if (this._isEligible && this._isInFront) {
        await (awaitsDownload(controller.status)
          ? this._settings.onDownload(candidate.sha256)
          : controller.installAfterActiveDownload(candidate));
      }
    } finally {
      // Also after a failure; with the flag left standing, no further offer could come.
      this._route = undefined;
      this._presenting = false;
      this.schedule();
    }
  }

  private _record(versionCode: number): Promise<void> {
    const { preferences, controller } = this._settings;
    return new LastOffer(preferences).keep(versionCode, controller.offerTime);
  }

  /**
   * The route is kept in a local, since `_route` may be cleared before the frame comes.
   */
  private _dismiss(): void {
    const route = this._route;
    if (route) afterFrame(() => route.close());
  }
}
