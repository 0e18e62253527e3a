import { isJsonObject } from '../../base/json.ts';
import type { HostValue } from '../../platform/platform.ts';
import type { UpdateCall } from './android-background-update-bridge.ts';
import type { BackgroundUpdateStatus, UpdateCandidate } from './background-update-status.ts';
import type { RequestedInstall } from './requested-install.ts';

interface Surroundings {
  readonly requested: RequestedInstall;
  readonly send: (...call: UpdateCall) => Promise<HostValue>;
  /** The application is in front of the shopper, where the installer may come. */
  readonly mayOpen: () => boolean;
}

/**
 * Opens the phone's installer for a checked package, or first the settings that allow it. Either lies over the
 * application until the shopper comes back.
 */
export class InstallerLaunch {
  private readonly _parts: Surroundings;
  private _opening = false;
  private _liesOver = false;
  private _returns = 0;
  /** The return to the application after which permission was last found missing. */
  private _missingSince: number | undefined;

  constructor(parts: Surroundings) {
    this._parts = parts;
  }

  get liesOver(): boolean {
    return this._liesOver;
  }

  /** It lies over the application, or is about to. */
  get isUnderWay(): boolean {
    return this._opening || this._liesOver;
  }

  /** The application is in front again. */
  comeBack(): void {
    this._returns++;
    this._liesOver = false;
  }

  /** Gives the phone's answer, such as "installer_opened"; "unavailable" where the installer may not come now. */
  async open(candidate: UpdateCandidate, { allowSettings = true } = {}): Promise<string> {
    const { requested, send, mayOpen } = this._parts;
    if (!mayOpen() || this._opening) return 'unavailable';
    const since = this._returns;
    this._opening = true;
    this._liesOver = true;
    try {
      const answer = await send('installPrepared', {
        candidate_sha256: candidate.sha256,
        version_code: candidate.versionCode,
        allow_settings: allowSettings,
      });
      const result = isJsonObject(answer) ? answer.status : undefined;
      if (allowSettings && result === 'permission_required') {
        this._missingSince = since;
        await requested.keep(candidate, { untilPermitted: true });
      } else if (result !== 'installer_opened') this._liesOver = false;
      return typeof result === 'string' ? result : 'failed';
    } catch (error) {
      this._liesOver = false;
      throw error;
    } finally {
      this._opening = false;
    }
  }

  /** Opens by itself when the shopper has asked for it and the package is there by now; gives the phone's answer. */
  async openRequested(status: BackgroundUpdateStatus): Promise<string | undefined> {
    const { requested, mayOpen } = this._parts;
    const { candidate } = status;
    if (!requested.exists) return undefined;
    if (!candidate || !requested.isStillWanted(status, candidate)) {
      await requested.forget();
      return undefined;
    }
    const hasAsked = requested.awaitsPermission;
    if (!status.verifiedReady || !mayOpen()) return undefined;
    if (hasAsked && this._missingSince === this._returns) return undefined;
    // A wish that can't be taken back would open the installer again and again.
    if (!(await requested.forget())) return undefined;
    if (mayOpen()) return this.open(candidate, { allowSettings: !hasAsked });
    await requested.keep(candidate, { untilPermitted: hasAsked });
    return undefined;
  }
}
