/*
 * Draws a merge request after it was sent, from the model alone and without state of its own.
 * Standing picks the text at the top, and MergeOperation adds the message and the buttons that the
 * model's flags allow. While the phase is 'committing' there is only progress and a possible
 * message; afterwards the result can always be asked for, and each press goes to a callback of the
 * page.
 */
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { RequestNotice } from '../../requests/view/request-notice.tsx';
import type { IdentityMergePageProps } from './identity-merge-page.tsx';
import styles from './merge-operation.module.css';

/** A merge that was sent: how it stands, and how its outcome is learned. */
export function MergeOperation({ model, onRecover, onRetry, onRevise, onSignIn }: IdentityMergePageProps) {
  const { phase, message, busy, canRetry, canRevise, needsSignIn } = model;
  const isCommitting = phase === 'committing';
  // One button serves both revising and retrying, and canRevise wins when both flags are set. Its
  // key changes with the role, so React mounts a new button instead of carrying the old one's
  // state into a different action.
  return (
    <Card className={styles.card}>
      <Standing model={model} />
      {!canRevise && !isCommitting && <p>درخواست قبلی شما محفوظ است.</p>}
      {message && <RequestNotice text={message} />}
      {!isCommitting && needsSignIn && (
        <Button wide busy={busy} onClick={onSignIn}>
          ورود برای بازیابی
        </Button>
      )}
      {!isCommitting && (
        <Button wide variant={needsSignIn ? 'tonal' : 'filled'} busy={busy} onClick={onRecover}>
          بررسی نتیجه
        </Button>
      )}
      {!isCommitting && (canRevise || canRetry) && (
        <Button
          key={canRevise ? 'revise' : 'again'}
          wide
          variant="tonal"
          decisive
          busy={busy}
          onClick={canRevise ? onRevise : onRetry}
        >
          {canRevise ? 'بررسی تازه' : 'ادامه درخواست قبلی'}
        </Button>
      )}
    </Card>
  );
}

function Standing({ model: { phase, canRevise } }: Pick<IdentityMergePageProps, 'model'>) {
  if (phase === 'committing') {
    // Used twice, so that the progress bar's label and the visible sentence stay the same.
    const text = 'درخواست شما در حال بررسی است.';
    return (
      <>
        <LinearProgress label={text} />
        <p>{text}</p>
      </>
    );
  }
  return (
    <p>
      {canRevise
        ? 'ادغام انجام نشد. موارد مشخص‌شده را بررسی کنید و اطلاعات تازه بگیرید.'
        : 'نتیجه نهایی هنوز دریافت نشده است. ابتدا نتیجه همین درخواست را بررسی کنید.'}
    </p>
  );
}
