import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { Generation } from '../../../base/generation.ts';
import { hex, secureBytes } from '../../../base/random.ts';
import type { ApplicationState } from '../../../platform/platform.ts';
import type { Place } from '../../../toolkit/pages/view-place.ts';
import type { PhotoSecurity } from './photo-security.ts';

const background: readonly ApplicationState[] = ['hidden', 'paused', 'detached'];

/**
 * Holds a lease on the protection against screen capture for as long as a protected photo may be seen, and
 * gives it back only when a frame without the photo has been drawn.
 */
export class SecurePhotoState extends ChangeNotifier {
  private readonly _security: Pick<PhotoSecurity, 'acquire' | 'release' | 'isProtecting'>;
  private readonly _afterFrame: (action: () => void) => unknown;
  private readonly _starts = new Generation();
  private _token: string | undefined;
  private _granted = false;
  private _shown = false;
  private _backgrounded = false;

  constructor(
    security: Pick<PhotoSecurity, 'acquire' | 'release' | 'isProtecting'>,
    afterFrame: (action: () => void) => unknown,
  ) {
    super();
    this._security = security;
    this._afterFrame = afterFrame;
  }

  /** Names the lease under which the photo was first shown; nothing as long as it may not be built. */
  get token(): string | undefined {
    return this._shown ? this._token : undefined;
  }

  /** The photo may be seen at this moment. */
  get isGranted(): boolean {
    return this._granted;
  }

  /** Follows the view and its place. */
  update(enabled: boolean, place: Pick<Place, 'isCurrent' | 'mayAnimate' | 'applicationState'>): void {
    const wasBackgrounded = this._backgrounded;
    this._backgrounded = background.includes(place.applicationState);
    if (this._backgrounded && !wasBackgrounded) this._hide();
    const isCovered = !place.isCurrent && !place.mayAnimate;
    if (!enabled || isCovered) this.retire();
    else if (!this._backgrounded && (wasBackgrounded || this._token === undefined)) void this._start();
  }

  /** The photo is no longer shown. */
  retire(): void {
    const token = this._token;
    if (token === undefined) return;
    this._token = undefined;
    this._shown = false;
    this._hide();
    this.notifyListeners();
    // The first frame may have been on its way already; the second one is surely without the photo.
    this._afterFrame(() => this._afterFrame(() => void this._security.release(token)));
  }

  private async _start(): Promise<void> {
    const isBesideOther = this._token === undefined && this._security.isProtecting;
    this._token ??= hex(secureBytes(16));
    // What the phone protects for another photo already need not come later.
    if (isBesideOther) this._show();
    const start = this._starts.next();
    const isProtected = await this._security.acquire(this._token);
    if (start.stale) return;
    if (isProtected) {
      this._show();
      return;
    }
    // It was seen under the protection of another one alone: its place is to say so again.
    if (isBesideOther) this._shown = false;
    this._hide();
  }

  private _show(): void {
    if (this._granted) return;
    this._shown = true;
    this._granted = true;
    this.notifyListeners();
  }

  private _hide(): void {
    this._starts.end();
    if (!this._granted) return;
    this._granted = false;
    this.notifyListeners();
  }
}
