/*
 * Leads the shopper through the steps of a request, with one main button whose meaning follows the
 * draft. The draft's state and stage decide what is offered, and the form's busy flag whether work
 * is shown as under way. Changing steps, sending and resolving are left to the parent's callbacks;
 * pausing goes straight to the controller.
 */
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import type { RequestController } from '../request-controller.ts';
import type { RequestDraft } from '../request-draft.ts';
import styles from './request-bottom-bar.module.css';

interface BottomBarProps {
  readonly form: Readonly<RequestController>;
  readonly draft: RequestDraft;
  /**
   * Gets the number of the step wanted, not a direction: from step 1 it is 0 or 2.
   */
  readonly onStage: (stage: number) => void;
  readonly onSubmit: () => void;
  readonly onResolve: () => void;
}

/** Bar with the buttons for the next and the previous step. */
export function RequestBottomBar(props: BottomBarProps) {
  const { form, draft, onStage } = props;
  return (
    <div className={styles.bar}>
      <div className={styles.progress}>{form.busy && <Progress draft={draft} />}</div>
      <ZvReadableColumn>
        <div className={styles.buttons}>
          <MainButton {...props} />
          {/* Its room stays, so that the way on stands at one place in all steps. */}
          <Button
            wide
            variant="text"
            busy={form.busy}
            className={draft.stage > 0 && draft.state !== 'uncertain' ? undefined : styles.free}
            onClick={() => onStage(draft.stage - 1)}
          >
            مرحله قبل
          </Button>
        </div>
      </ZvReadableColumn>
    </div>
  );
}

/** How far the file has come; of anything else the end can't be foreseen. */
function Progress({ draft: { state, attachment } }: { draft: RequestDraft }) {
  if (state !== 'uploading' || !attachment) return <LinearProgress label="در حال انجام" />;
  // A fraction from 0 to 1: 5 MB of 20 give 0.25.
  return <LinearProgress value={attachment.offset / attachment.size} label="بارگذاری فایل" />;
}

function MainButton({ form, draft, onStage, onSubmit, onResolve }: BottomBarProps) {
  const { busy } = form;
  const { state, stage } = draft;
  // Asked first, so that an uncertain draft offers resolving even on the last step, where the
  // button would otherwise send.
  if (state === 'uncertain') {
    return (
      <Button wide className={styles.main} decisive busy={busy} onClick={onResolve}>
        بررسی و ادامه ارسال
      </Button>
    );
  }
  // Must stand before the case of the last step, or the busy submit button would take the place of
  // pausing. This button gets no busy flag, as it is needed just while the form is busy.
  if (busy && (state === 'uploading' || state === 'paused')) {
    return (
      <Button wide className={styles.main} variant="outlined" onClick={() => form.pause()}>
        توقف بارگذاری و نگهداشتن پیش‌نویس
      </Button>
    );
  }
  if (stage === 2) {
    return (
      <Button wide className={styles.main} decisive busy={busy} onClick={onSubmit}>
        {state === 'paused' ? 'ادامه بارگذاری و ثبت درخواست' : 'تأیید و ثبت درخواست'}
      </Button>
    );
  }
  return (
    <Button wide className={styles.main} busy={busy} onClick={() => onStage(stage + 1)}>
      ادامه
    </Button>
  );
}
