import { buildSettings } from '../../../base/build-settings.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import { FormatError } from '../../../base/errors.ts';
import { Generation, type Run } from '../../../base/generation.ts';
import { objectMap, parseJson } from '../../../base/json.ts';
import { within } from '../../../base/time-limit.ts';
import type { ClientSupportResponse } from '../../../data/readers/bootstrap-reader.ts';
import { type Channels, HostError, NoHandlerError, type Preferences } from '../../../platform/platform.ts';
import { InstalledAppVersion } from '../installed-app-version.ts';
import { ClientSupportProjection, hasClientSupport } from './client-support-projection.ts';
import { ClientSupportRecord } from './client-support-record.ts';

export type ClientSupportFailure = 'connection' | 'authentication' | 'service' | 'invalidResponse';

interface ClientSupportOptions {
  /** The phone has confirmed how this installation was distributed. */
  readonly enabled: boolean;
  readonly preferences: Preferences;
  readonly channels: Channels;
  readonly request: (distribution: string, versionCode: number) => Promise<ClientSupportResponse>;
  readonly clock: Clock;
}

/**
 * Whether the shop still serves this installation. A version that it no longer serves stays locked, offline
 * and over restarts, until a newer one is installed or the shop confirms it again. Failures change no lock.
 */
export class ClientSupportController extends ChangeNotifier {
  readonly enabled: boolean;
  private readonly _active: boolean;
  private readonly _record: ClientSupportRecord;
  private readonly _channels: Channels;
  private readonly _request: ClientSupportOptions['request'];
  private readonly _clock: Clock;
  private readonly _checks = new Generation();
  private _running: Promise<void> | undefined;
  private _projection: ClientSupportProjection | undefined;
  private _failure: ClientSupportFailure | undefined;
  private _installed: InstalledAppVersion | undefined;
  private _isCutOff = false;
  private _loading = false;
  private _suspended = false;
  private _foreground = true;
  /** The next check is the first since the start or since the application came back. */
  private _firstCheck = true;
  /** The shopper need not wait for the check. */
  private _visitRecent = false;
  /** The store waits for the first check. */
  private _hold = false;
  /** A check has come to its end in this run. */
  private _checked = false;

  constructor({ enabled, preferences, channels, request, clock }: ClientSupportOptions) {
    super();
    this.enabled = enabled;
    this._active = enabled && hasClientSupport;
    this._record = new ClientSupportRecord(preferences);
    this._channels = channels;
    this._request = request;
    this._clock = clock;
  }

  /** The shop's last valid answer since the application came to the front. */
  get projection(): ClientSupportProjection | undefined {
    return this._projection;
  }

  /** Why the last check brought no answer. */
  get failure(): ClientSupportFailure | undefined {
    return this._failure;
  }

  /** The shop was out of reach or busy. */
  get isCutOff(): boolean {
    return this._isCutOff;
  }

  get loading(): boolean {
    return this._loading;
  }

  get installed(): InstalledAppVersion | undefined {
    return this._installed;
  }

  get requiresUpdate(): boolean {
    return this._active && this._record.requiredMinimum !== undefined;
  }

  get accountSuspended(): boolean {
    return this._suspended;
  }

  get hasVerifiedLock(): boolean {
    return this.requiresUpdate || this.accountSuspended;
  }

  get blocksStore(): boolean {
    return this._hold || this.hasVerifiedLock;
  }

  /** The check of a prepared update may cover the application. */
  get showPendingVisit(): boolean {
    return !this._visitRecent;
  }

  /** An account signs in, or is signed in. */
  noteSignIn(): void {
    if (this._active) this._record.noteSignIn();
  }

  setAccountSuspended(suspended: boolean): void {
    if (!this._active || suspended === this._suspended) return;
    this._suspended = suspended;
    this.notifyListeners();
  }

  setForeground(foreground: boolean): void {
    if (foreground === this._foreground) return;
    this._foreground = foreground;
    if (foreground) {
      void this.refresh();
      return;
    }
    this._checks.end();
    this._firstCheck = true;
    this._projection = undefined;
    this._loading = false;
    this.notifyListeners();
  }

  /** Asks the shop, or joins the check under way. Never fails: `failure` tells. */
  refresh(): Promise<void> {
    if (!this._active || !this._foreground) return Promise.resolve();
    this._running ??= this._run();
    return this._running;
  }

  /** Asks again without a word until there is an answer. */
  heal(): Promise<void> {
    if (!this._active || !this._foreground) return Promise.resolve();
    this._running ??= this._run({ quietly: true });
    return this._running;
  }

  private async _run({ quietly = false } = {}): Promise<void> {
    const run = this._checks.next();
    await this._check(run, quietly);
    this._running = undefined;
    // The application left and came back meanwhile, so that nobody has learned anything.
    if (run.stale) await this.refresh();
  }

  private async _check(run: Run, quietly: boolean): Promise<void> {
    const first = this._firstCheck;
    this._firstCheck = false;
    if (first) this._decideHold();
    if (!quietly) {
      this._loading = true;
      this._failure = undefined;
      this._projection = undefined;
      this.notifyListeners();
    }
    try {
      const installed = await InstalledAppVersion.read(this._channels, this._clock);
      if (run.stale) return;
      if (!installed) throw new FormatError('Unreadable application version');
      this._installed = installed;
      if (installed.versionCode >= (this._record.requiredMinimum ?? 0)) this._record.unlock();
      if (first) this._decideHold();
      this.notifyListeners();
      if (run.stale) return;
      const request = this._request(buildSettings.flavour, installed.versionCode);
      const response = await within(this._clock, 10_000, request, 'No word on the application version');
      if (run.stale) return;
      this._failure = undefined;
      this._isCutOff = response.statusCode >= 500;
      this._take(response, installed);
    } catch (error) {
      if (run.stale) return;
      this._failure = isMalformed(error) ? 'invalidResponse' : 'connection';
      this._isCutOff = this._failure === 'connection';
    }
    this._checked = true;
    this._hold = false;
    this._loading = false;
    this.notifyListeners();
  }

  private _take(response: ClientSupportResponse, installed: InstalledAppVersion): void {
    const { statusCode, body, age, cacheControl = '' } = response;
    if (statusCode !== 200) {
      this._failure = statusCode === 401 || statusCode === 403 ? 'authentication' : 'service';
      return;
    }
    // An answer out of some cache says nothing about today.
    const isFresh = age === undefined || /^0+$/.test(age);
    const isUncached = cacheControl.split(',').some((word) => word.trim().toLowerCase() === 'no-store');
    const answer = objectMap(parseJson(body)).client_support;
    const now = this._clock.now();
    const projection = ClientSupportProjection.parse(answer, installed.versionCode, now);
    if (!isFresh || !isUncached || !projection) throw new FormatError('Unreadable client support');
    this._projection = projection;
    const { status, minimumSupportedVersionCode: minimum } = projection;
    if (status === 'unknown') return;
    if (status === 'unsupportedVersion' && minimum !== undefined) this._record.lock(minimum);
    else this._record.confirm(now);
  }

  /** Whoever was here this week, with a version installed soon after its release, need not wait for the check. */
  private _decideHold(): void {
    const now = this._clock.now();
    const { signedInBefore } = this._record;
    this._visitRecent =
      signedInBefore &&
      !this.requiresUpdate &&
      this._record.isConfirmedThisWeek(now) &&
      (this._installed?.promptlyInstalled(now) ?? true);
    this._hold = !this._visitRecent && (!this._checked || signedInBefore);
  }
}

/** The phone or the shop has answered, but nothing that could be used. */
function isMalformed(error: unknown): boolean {
  return error instanceof FormatError || error instanceof HostError || error instanceof NoHandlerError;
}
