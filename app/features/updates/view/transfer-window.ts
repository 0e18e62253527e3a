/*
 * Shows a download in the phone's own window and keeps it in step with the screen. want() stores
 * the package's hash and tells the screen's listeners; sync() then takes a token and schedules
 * _update(), which sends the figures or hides the window. The token ties every call and answer to
 * one window: hide() clears it, and whatever still carries the old one is ignored.
 */
import { persianDecimal } from '../../../base/persian-decimal.ts';
import type { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { fileNameOf, secondsFor, transferProgressText } from './transfer-view.ts';
import { updatePercentText, updateSizeText } from './update-figures.ts';
import type { UpdateScreenState } from './update-screen-state.ts';

/** The phone's own progress window of a download, which lies over the update screen as long as that is in front. */
export class TransferWindow {
  /** The phone has failed to show it; nobody asks for it again. */
  isUnavailable = false;
  private readonly _screen: Readonly<UpdateScreenState>;
  private readonly _feedback: ZvNativeFeedback;
  /** The package whose download it is to show. */
  private _sha256: string | undefined;
  /**
   * Taken by the first sync() of a wish that finds a transfer, and reused by later ones so that
   * they update the same window.
   */
  private _token: number | undefined;

  constructor(screen: Readonly<UpdateScreenState>, feedback: ZvNativeFeedback) {
    this._screen = screen;
    this._feedback = feedback;
  }

  want(sha256: string): void {
    this._sha256 = sha256;
    this._screen.notifyListeners();
  }

  /** Brings it in line with what the screen has just drawn. */
  sync(): void {
    const { ready, transferring, candidate, discarding } = this._screen;
    const sha256 = this._sha256;
    if (sha256 === undefined) return;
    // A wish outlives a transfer that has not started: while the package fits and no token is
    // taken, nothing happens and the hash is kept for a later sync().
    const isWanted = !ready && !discarding && candidate?.sha256 === sha256;
    if (isWanted && transferring) {
      const token = (this._token ??= this._feedback.nextToken());
      // _act is an arrow function in a field, so it keeps its `this`, and hide() can recognise it
      // by identity.
      this._feedback.progressHandler = this._act;
      // Token and hash are passed along so that the update can tell whether the window was closed
      // or replaced while it waited.
      afterFrame(() => void this._update(token, sha256));
    } else if (!isWanted || this._token !== undefined) {
      this.hide();
    }
  }

  hide(): void {
    // The fields are cleared before the phone is asked to close, so a late call with this token is
    // already refused. A handler that somebody else has set since then stays.
    const token = this._token;
    this._token = undefined;
    this._sha256 = undefined;
    if (this._feedback.progressHandler === this._act) this._feedback.progressHandler = undefined;
    if (token !== undefined) void this._feedback.closeProgress(token);
  }

  private async _update(token: number, sha256: string): Promise<void> {
    const screen = this._screen;
    if (!screen.isMounted || this._token !== token) return;
    const { candidate, ready, transferring, isTopmost, isInForeground } = screen;
    // Stricter than sync(): a page on top of the screen or an application in the background also
    // ends the window.
    const isSeen = transferring && !ready && isTopmost && isInForeground;
    if (!isSeen || candidate?.sha256 !== sha256) {
      this.hide();
      return;
    }
    const { status, manualActive, manualProgress } = screen;
    const isActive = (manualActive ? manualProgress?.phase : status.phase) === 'downloading';
    const total = manualActive ? (manualProgress?.total ?? 0) : status.totalBytes;
    const done = manualActive ? (manualProgress?.progress ?? 0) : status.downloadedBytes;
    // Keeps the count within the total: 2100 of 2000 is sent as 2000, so the share stays at 100%.
    const received = Math.min(total, Math.max(0, done));
    const rate = manualActive ? screen.manualRate.value : status.bytesPerSecond;
    const foreseen = manualActive ? secondsFor(total - received, rate) : undefined;
    const seconds = foreseen ?? status.etaSeconds;
    const progress = transferProgressText(screen);
    const details = [
      rate !== undefined && rate > 0 && `${updateSizeText(rate)} بر ثانیه`,
      seconds !== undefined && seconds > 0 && `حدود ${persianDecimal(seconds)} ثانیه مانده`,
    ];
    const isShown = await this._feedback.progress({
      token,
      title: isActive
        ? 'دریافت به‌روزرسانی'
        : status.phase === 'verifying'
          ? 'بررسی فایل'
          : 'آماده‌سازی دریافت',
      file: fileNameOf(screen, candidate),
      caption: isActive && total > 0 ? `${updatePercentText(received / total)}  ·  ${progress}` : progress,
      detail: isActive ? details.filter(Boolean).join('   ·   ') : '',
      received,
      total,
      active: isActive,
    });
    // An answer for a window that was closed or replaced in the meantime says nothing about the
    // present one, so it must not mark the window as unavailable.
    if (isShown || !screen.isMounted || this._token !== token) return;
    // This clears the wish before the listeners are told, so a sync() that they cause does not ask
    // the phone again.
    this.hide();
    this.isUnavailable = true;
    screen.notifyListeners();
  }

  /** The shopper has closed the window, or wants to give the download up. */
  private readonly _act = (method: string, token: number): void => {
    if (token !== this._token) return;
    // Read before hide() clears it, because the comparison below needs it.
    const sha256 = this._sha256;
    const screen = this._screen;
    this.hide();
    // Whatever the method, the window closes. Only cancelProgress also discards, and only while
    // the same package is in transfer, so a late press cannot drop a finished file or another
    // package.
    const isRunning = screen.isTopmost && screen.transferring && !screen.ready;
    if (method === 'cancelProgress' && isRunning && sha256 === screen.candidate?.sha256)
      void screen.discard();
  };
}
