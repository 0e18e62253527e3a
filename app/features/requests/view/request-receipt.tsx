/*
 * Shows the tracking code of a submitted draft and two ways on: closing the page, or starting a
 * new request on it. The form's screen draws this in place of the steps while the draft's state is
 * 'submitted'.
 */
import type { Ref } from 'react';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import type { RequestController } from '../request-controller.ts';
import type { RequestDraft } from '../request-draft.ts';
import styles from './request-receipt.module.css';

/** The shop has the request: by this code it can be followed. */
export function RequestReceipt({
  place,
  form,
  draft,
}: {
  /**
   * The same ref that the open form puts on its scroller, so that the receipt is found as the next
   * step.
   */
  place: Ref<HTMLDivElement>;
  form: Readonly<RequestController>;
  draft: RequestDraft;
}) {
  // Only the first button needs the route. The second leaves the page open and calls startNew on
  // the controller; the steps return once the draft is no longer 'submitted'.
  const { route } = useRoute();
  return (
    <div ref={place} className={styles.place}>
      <div className={styles.receipt}>
        <Icon name="check_circle" size={64} className={styles.icon} />
        <h2 className={styles.title}>درخواست شما ثبت شد</h2>
        <p className={styles.line}>کد پیگیری</p>
        <bdi dir="ltr" className={styles.code}>
          {draft.code}
        </bdi>
        <p className={styles.line}>
          پس از بررسی مشخصات، برای قیمت و زمان انجام درخواست با شما هماهنگ می‌کنیم.
        </p>
        <Button wide onClick={() => route?.close()}>
          بازگشت
        </Button>
        <Button wide variant="outlined" onClick={() => void form.startNew()}>
          درخواست تازه
        </Button>
      </div>
    </div>
  );
}
