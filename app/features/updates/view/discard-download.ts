/*
 * Cancels a download in a fixed order: the shopper confirms, the service is asked afresh, the
 * package is compared with the confirmed one, and only then are the manual and the background
 * download ended. The screen can change during each wait, so it is looked at again after the
 * question and after the refresh. Success alone clears what the screen remembers.
 */
import type { UpdateCandidate } from '../background-update-status.ts';
import type { ManualPreparation } from './manual-preparation.ts';
import { fileNameOf } from './transfer-view.ts';
import { updateErrorText } from './update-error-text.ts';
import type { UpdateNotices } from './update-notices.ts';
import type { UpdateScreenState, UpdateScreenSurroundings } from './update-screen-state.ts';

interface Parts {
  readonly manual: ManualPreparation;
  readonly notices: UpdateNotices;
  readonly around: Pick<UpdateScreenSurroundings, 'context' | 'feedback' | 'askDiscard'>;
}

/** Gives a download up and deletes what has arrived, once the shopper has confirmed it. */
export async function discardDownload(
  screen: Readonly<UpdateScreenState>,
  candidate: UpdateCandidate,
  { manual, notices, around }: Parts,
): Promise<void> {
  const { controller } = screen;
  const { sha256 } = candidate;
  if (!(await isConfirmed(screen, candidate, around))) return;
  // The object itself is compared after the refresh: if the same one is still there, no new status
  // came, and nothing is deleted on old knowledge.
  const before = controller.status;
  await controller.refresh();
  if (!screen.isTopmost) return;
  const { status } = controller;
  if (status === before) {
    notices.fail(updateErrorText('download_unavailable'));
    return;
  }
  if (!isStillComing(screen, candidate)) {
    notices.fail(updateErrorText('candidate_changed'));
    return;
  }
  // Already cancelled, so there is nothing to end and nothing to tell.
  if (status.phase === 'cancelled') return;
  // The manual download is stopped before its partial file is discarded; the other way round it
  // could go on writing after the deletion.
  if (manual.active) manual.cancel();
  if (screen.isDirect) await manual.discardPartial(candidate);
  await controller.cancelDownload(sha256);
  const { errorCode } = controller;
  // No error is not enough: the phase must have become `cancelled` as well.
  if (errorCode !== undefined || controller.status.phase !== 'cancelled') {
    notices.fail(updateErrorText(errorCode ?? 'download_unavailable'));
    return;
  }
  manual.forget();
  notices.forget();
  notices.tell('دریافت لغو شد. هر زمان خواستید می‌توانید از ابتدا دریافت کنید.');
}

async function isConfirmed(
  screen: Readonly<UpdateScreenState>,
  candidate: UpdateCandidate,
  { context, feedback, askDiscard }: Parts['around'],
): Promise<boolean> {
  const fileName = fileNameOf(screen, candidate);
  const answer = await feedback.confirm(context, {
    title: 'دریافت لغو شود؟',
    message: `${fileName}\nبا لغو، فایل ناقص حذف می‌شود و دریافت بعدی از ابتدا خواهد بود. برای حفظ فایل، از «توقف دریافت» استفاده کنید.`,
    confirmLabel: 'لغو و حذف فایل',
    cancelLabel: 'بازگشت',
    icon: 'warning',
  });
  // While the question stood open another page may have covered the screen, the candidate changed
  // or the file arrived; then even a yes is dropped.
  if (!screen.isTopmost || screen.candidate?.sha256 !== candidate.sha256 || screen.ready) return false;
  // Where `confirm` gives no answer, `askDiscard` puts the question instead; a no is final.
  return (answer ?? (await askDiscard(fileName))) === true && screen.isMounted;
}

/** It is this package that comes, by whichever road, and it has not arrived yet. */
function isStillComing(
  { ready, candidate, status, manualActive, manualCandidate }: Readonly<UpdateScreenState>,
  { sha256, versionCode }: UpdateCandidate,
): boolean {
  // Screen and service must both name this package. A manual download matters only while it runs,
  // and then must fetch the same digest.
  return (
    !ready &&
    candidate?.sha256 === sha256 &&
    status.candidate?.sha256 === sha256 &&
    status.candidate.versionCode === versionCode &&
    !(manualActive && manualCandidate?.sha256 !== sha256)
  );
}
