import type { AppState } from '../../app-state/app-state.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { StateError } from '../../base/errors.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { BackgroundUpdateController } from '../../features/updates/background-update-controller.ts';
import {
  nativeUpdateEventConsent,
  type UpdateEventSync,
  updateEventsAdmitted,
} from '../../features/updates/update-event-sync.ts';
import type { Preferences } from '../../platform/platform.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { Gates } from './gates.ts';

interface Surroundings {
  readonly hub: Pick<AppState, 'bootstrap' | 'foreground' | 'offline'>;
  readonly gates: Pick<Gates, 'isLocked'>;
  readonly updateService: Pick<BackgroundUpdateController, 'visitPending'> | undefined;
  readonly context: ViewContext | undefined;
}

const consentKey = 'privacy.update_events';

/** Consent to update telemetry, and its one event of every run: the application could be used. */
export class UpdateEvents extends ChangeNotifier {
  readonly sync: UpdateEventSync;
  private readonly _root: Surroundings;
  private readonly _preferences: Preferences;
  private _consent: boolean;
  private _wasAvailable = false;
  private _isActive = false;
  private _isTellingLaunch = false;
  private _isLaunchTold = false;

  constructor(root: Surroundings, preferences: Preferences, sync: UpdateEventSync) {
    super();
    this._root = root;
    this._preferences = preferences;
    this.sync = sync;
    this._consent = preferences.getBool(consentKey) ?? true;
  }

  get consent(): boolean {
    return this._consent;
  }

  /** The shop takes such events. */
  get isAvailable(): boolean {
    return updateEventsAdmitted(this._root.hub.bootstrap);
  }

  /** Events may be read and sent now. */
  get maySend(): boolean {
    return this._isWanted && !this._root.hub.offline;
  }

  /** That the application could be used may be recorded now. */
  get mayRecordLaunch(): boolean {
    return this._isWanted && !this._root.gates.isLocked;
  }

  get isActive(): boolean {
    return this._isActive;
  }

  readonly configure = async (): Promise<void> => {
    // The settings offer the choice by it, whatever the shopper chose and whether events can be recorded or not.
    if (this.isAvailable !== this._wasAvailable) {
      this._wasAvailable = this.isAvailable;
      this.notifyListeners();
    }
    const isWanted = nativeUpdateEventConsent(this._root.hub.bootstrap, this._consent);
    if (isWanted === undefined) return;
    await this.sync.configure(isWanted);
    if (!this._root.context) return;
    const isActive = this.sync.enabled && !this.sync.disposed;
    if (isActive !== this._isActive) {
      this._isActive = isActive;
      this.notifyListeners();
    }
    this.tellLaunch();
    void this.sync.wake();
  };

  /** A refusal holds at once, a consent only once it is stored. */
  readonly setConsent = async (consent: boolean): Promise<void> => {
    const ended = consent ? undefined : this.sync.configure(false);
    if (!consent) this._setConsent(false);
    const isStored = await this._preferences.setBool(consentKey, consent);
    await ended;
    if (!isStored) throw new StateError('Preference could not be saved');
    this._setConsent(consent);
    await this.configure();
  };

  /** Once in a run: a frame was drawn in which the shopper could use the application. */
  readonly tellLaunch = (): void => {
    if (this._isTellingLaunch || this._isLaunchTold || !this._isUsable) return;
    this._isTellingLaunch = true;
    afterFrame(async () => {
      this._isLaunchTold = this._isUsable && (await this.sync.usableLaunch());
      this._isTellingLaunch = false;
      if (this._isLaunchTold) void this.sync.wake();
    });
  };

  private get _isWanted(): boolean {
    const { context, hub } = this._root;
    return context !== undefined && this.isAvailable && this._consent && hub.foreground;
  }

  private get _isUsable(): boolean {
    const { hub, gates, updateService, context } = this._root;
    // A visit that is still being looked at may yet end in an update that comes first.
    const isOpen = !gates.isLocked && !updateService?.visitPending;
    return context !== undefined && this.sync.enabled && !this.sync.disposed && hub.foreground && isOpen;
  }

  private _setConsent(consent: boolean): void {
    if (consent === this._consent) return;
    this._consent = consent;
    this.notifyListeners();
  }
}
