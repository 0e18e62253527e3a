/*
 * Turns the state of a transfer into the figures and words shown by the card and the native
 * window. Byte counts come either from manualProgress or from the update service's status, and
 * isManual() decides which. The functions only read the state they are given, so they can be
 * called at any time and in any order.
 */
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { Uri } from '../../../base/uri.ts';
import type { UpdateCandidate } from '../background-update-status.ts';
import { updateSizeText } from './update-figures.ts';
import type { UpdateScreenState } from './update-screen-state.ts';

type Transfer = Pick<
  UpdateScreenState,
  'status' | 'manualActive' | 'resumesManual' | 'manualProgress' | 'manualCandidate' | 'manualRate'
>;

/** What the card of a running or paused transfer tells. */
export interface TransferFigures {
  readonly candidate: UpdateCandidate | undefined;
  readonly isDownloading: boolean;
  readonly bytesPerSecond: number | undefined;
  readonly secondsLeft: number | undefined;
}

/**
 * A paused manual transfer counts too, so its card keeps the manual figures until it goes on.
 */
function isManual({ manualActive, resumesManual }: Transfer): boolean {
  return manualActive || resumesManual;
}

export function transferFigures(state: Transfer): TransferFigures {
  const { status, manualProgress, manualActive } = state;
  const manual = isManual(state);
  const isDownloading = (manualActive ? manualProgress?.phase : status.phase) === 'downloading';
  const total = manual ? (manualProgress?.total ?? 0) : status.totalBytes;
  const remaining = total - (manual ? (manualProgress?.progress ?? 0) : status.downloadedBytes);
  // With nothing left, or an unknown manual total that counts as 0, neither speed nor time is
  // given.
  const isMoving = isDownloading && remaining > 0;
  const bytesPerSecond = isMoving ? (manual ? state.manualRate.value : status.bytesPerSecond) : undefined;
  // The service may bring its own estimate; a manual transfer has none, so its time is worked out
  // from the measured speed.
  const foreseen = manual ? undefined : status.etaSeconds;
  return {
    candidate: manual ? state.manualCandidate : status.candidate,
    isDownloading,
    bytesPerSecond,
    secondsLeft: isMoving ? (foreseen ?? secondsFor(remaining, bytesPerSecond)) : undefined,
  };
}

export function secondsFor(bytes: number, bytesPerSecond: number | undefined): number | undefined {
  // Rounds up: 1500 bytes at 1000 per second take 2 seconds. A speed below 1 gives nothing, which
  // also keeps zero out of the division.
  return bytesPerSecond !== undefined && bytesPerSecond >= 1 ? Math.ceil(bytes / bytesPerSecond) : undefined;
}

export function timeLeftText(seconds: number): string {
  // Minutes are rounded up, so 61 to 120 seconds are all told as two minutes.
  return seconds >= 60
    ? `${persianDecimal(Math.ceil(seconds / 60))} دقیقه`
    : `${persianDecimal(seconds)} ثانیه`;
}

export function transferProgressText(state: Transfer): string {
  const { status, manualProgress } = state;
  if (isManual(state)) {
    // No progress yet means waiting for the start; a phase without a case of its own is told as
    // preparing the installation.
    switch (manualProgress?.phase) {
      case undefined:
        return 'در انتظار شروع دریافت…';
      case 'downloading':
        return `${updateSizeText(manualProgress.progress)} از ${updateSizeText(manualProgress.total)}`;
      case 'verifying':
        return 'در حال بررسی فایل…';
      case 'preparing':
        return 'در حال آماده‌سازی فایل…';
      default:
        return 'آماده‌سازی نصب…';
    }
  }
  if (status.phase === 'verifying') return 'در حال بررسی فایل نصب…';
  if (status.totalBytes <= 0) return 'در انتظار شروع دریافت…';
  return `${updateSizeText(status.downloadedBytes)} از ${updateSizeText(status.totalBytes)}`;
}

/** The name of the file that comes: the package's, or that of the patch from which it is rebuilt. */
export function fileNameOf(state: Transfer, candidate: UpdateCandidate): string {
  const { manualCandidate, manualProgress, status } = state;
  let address = candidate.apkUrl;
  const comesAsPatch =
    isManual(state) &&
    manualCandidate?.sha256 === candidate.sha256 &&
    manualProgress?.phase === 'downloading' &&
    manualProgress.total !== candidate.bytes;
  // A total that differs from the package's size shows that a patch is coming, for example 30
  // bytes where the package has 2000.
  if (comesAsPatch) {
    const [patch, another] = manualCandidate.deltas.filter(
      ({ fromVersionCode, bytes }) =>
        fromVersionCode === status.installedVersionCode && bytes === manualProgress.total,
    );
    // Size and installed version are the only clues to the patch. If none fits, or two do, general
    // words stand in for a guess.
    if (!patch || another) return 'بستهٔ کم‌حجم';
    address = patch.url;
  }
  const name = Uri.parse(address)?.path.split('/').at(-1) ?? '';
  // An address that cannot be parsed or ends in a slash leaves an empty name, which fails this
  // pattern and gives the general words. At most 160 characters pass.
  return /^[A-Za-z0-9][A-Za-z0-9._+-]{0,159}$/.test(name) ? name : 'فایل به‌روزرسانی';
}
