import { Button } from '../../../toolkit/controls/button.tsx';
import { AlertDialog } from '../../../toolkit/overlays/dialog.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { AddressDraftController } from '../address-draft-controller.ts';
import { locationKey } from '../address-snapshot.ts';
import { AddressComparison } from './address-comparison.tsx';
import styles from './address-dialogs.module.css';
import type { AddressesState } from './addresses-state.ts';

/** Dialog before the page is left with unsaved work. */
export function LeaveQuestion({
  state,
  onAnswer,
}: {
  state: AddressesState;
  onAnswer: (wish?: 'keep' | 'discard') => void;
}) {
  const { saving, awaitsOutcome } = useListenable(state, ({ saving, awaitsOutcome }) => ({
    saving,
    awaitsOutcome,
  }));
  return (
    <AlertDialog
      title="پیش‌نویس نشانی"
      actions={
        <div className={styles.ways}>
          <Button onClick={() => onAnswer('keep')}>نگهداشتن و خروج</Button>
          {!saving && (
            <Button variant="text" onClick={() => onAnswer('discard')}>
              کنار گذاشتن و خروج
            </Button>
          )}
          <Button variant="text" onClick={() => onAnswer()}>
            ادامه ویرایش
          </Button>
        </div>
      }
    >
      <p className={styles.text}>
        {awaitsOutcome
          ? 'نتیجه یک ذخیره هنوز نهایی نشده است. خروج یا کنار گذاشتن تغییرات، درخواست ارسال‌شده را لغو نمی‌کند.'
          : 'تغییرات هنوز در حساب ثبت نشده‌اند. می‌توانید پیش‌نویس را برای ادامه نگه دارید.'}
      </p>
    </AlertDialog>
  );
}

export function DiscardQuestion({
  isPending,
  onAnswer,
}: {
  /** A save is on its way, which this does not call back. */
  isPending: boolean;
  onAnswer: (isSure?: boolean) => void;
}) {
  return (
    <AlertDialog
      title="تغییرات کنار گذاشته شوند؟"
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer()}>
            انصراف
          </Button>
          <Button onClick={() => onAnswer(true)}>کنار گذاشتن تغییرات</Button>
        </>
      }
    >
      <p className={styles.text}>
        {isPending
          ? 'ویرایش محلی کنار گذاشته می‌شود. نتیجه درخواست ارسال‌شده همچنان باید بررسی شود.'
          : 'این نشانی به آخرین مقدار دریافت‌شده از حساب برمی‌گردد.'}
      </p>
    </AlertDialog>
  );
}

/** Dialog that compares a save without an answer with what the account says now. */
export function PendingSaveReview({
  state,
  draft,
  onAnswer,
}: {
  state: AddressesState;
  draft: AddressDraftController;
  onAnswer: (goesOn?: boolean) => void;
}) {
  const { changes = {}, location, locationChanged } = draft.pending ?? {};
  return (
    <AlertDialog
      title="بررسی نشانی حساب"
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer()}>
            بازگشت
          </Button>
          <Button onClick={() => onAnswer(true)}>ادامه ویرایش</Button>
        </>
      }
    >
      <div className={styles.review}>
        <p className={styles.text}>
          آخرین وضعیت حساب با درخواست قبلی یکسان نیست. ادامه فقط امکان ویرایش را باز می‌کند؛ ثبت دوباره با
          انتخاب شما انجام می‌شود.
        </p>
        {Object.entries(changes).map(([key, value]) => (
          <section key={key}>
            <h3>{state.labelOf(key)}</h3>
            <AddressComparison
              rows={[
                ['درخواست قبلی', value],
                ['مقدار فعلی حساب', state.inAccount(key)],
              ]}
            />
          </section>
        ))}
        {locationChanged && (
          <AddressComparison
            rows={[
              ['نقطه در درخواست قبلی', location?.toJson() ?? null],
              ['نقطه فعلی حساب', state.inAccount(locationKey)],
            ]}
          />
        )}
      </div>
    </AlertDialog>
  );
}
