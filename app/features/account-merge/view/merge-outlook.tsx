/*
 * Tells the shopper what the merge will leave behind, drawn from the review model without any
 * state. MergeOutlook stacks three parts: Survivor for the account that remains, Records for the
 * counts of both accounts, and two Policy cards for cart and address. Counts pass through
 * countText, which keeps an unknown number apart from a real zero.
 */
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import type { MergeReviewModel, RecordKind } from '../merge-review-model.ts';
import styles from './merge-outlook.module.css';

/**
 * The order here is the order of the rows. The kind looks up the count in both accounts and is
 * also the React key, so it must not occur twice.
 */
const records: readonly (readonly [RecordKind, string])[] = [
  ['orders', 'سفارش‌ها'],
  ['requests', 'درخواست‌ها'],
  ['tickets', 'گفتگوها'],
  ['favorites', 'علاقه‌مندی‌ها'],
  ['drafts', 'پیش‌نویس‌های حساب'],
];

/** What the shopper will have afterwards: which account remains, with which records, cart and address. */
export function MergeOutlook({ model }: { model: MergeReviewModel }) {
  // The two policies are fixed text and don't look at the model. They are right only as long as a
  // merge combines the carts and fills just the empty parts of the address.
  return (
    <>
      <Survivor model={model} />
      <h3 className={styles.heading}>سوابق حساب‌ها</h3>
      <Records model={model} />
      <h3 className={styles.heading}>سبد خرید و نشانی</h3>
      <Policy icon="shopping_bag" title="ترکیب سبدهای خرید">
        کالاهای هر دو سبد در یک سبد قرار می‌گیرد. موجودی و تعداد نهایی دوباره بررسی می‌شود.
      </Policy>
      <Policy icon="location_on" title="حفظ نشانی فعلی">
        نشانی حساب شماره همراه حفظ می‌شود؛ فقط بخش‌های خالی با اطلاعات حساب Google تکمیل می‌شود.
      </Policy>
    </>
  );
}

/**
 * The phone and email appear only once the model has them. Each stands in a left-to-right bdi, so
 * that the Persian text around it can't reorder its digits and signs.
 */
function Survivor({ model: { phoneMasked, emailMasked, privilegedAccess } }: { model: MergeReviewModel }) {
  return (
    <Card className={styles.card}>
      <h3 className={styles.title}>
        <Icon name="verified_user" />
        حسابی که باقی می‌ماند
      </h3>
      <p className={styles.identity}>
        <span>حساب شماره همراه</span>
        {phoneMasked && <bdi dir="ltr">{persianPhoneDisplay(phoneMasked)}</bdi>}
      </p>
      {emailMasked && (
        <p className={styles.identity}>
          <span>{zvSentence('حساب Google انتخاب‌شده')}</span>
          <bdi dir="ltr">{emailMasked}</bdi>
        </p>
      )}
      <p>{zvSentence('حساب فعلی شماره همراه و سوابق آن حفظ می‌شود. اطلاعات حساب Google به آن می‌پیوندد.')}</p>
      {privilegedAccess && (
        <p>{zvSentence('دسترسی‌های ویژه این حساب حفظ می‌شود؛ ورود Google نیز به همین حساب متصل خواهد شد.')}</p>
      )}
    </Card>
  );
}

function Records({ model }: { model: MergeReviewModel }) {
  // A missing stagedDrafts becomes -1, which hides the row for this device. A known 0 still shows
  // the row, with a zero.
  const { recordsComplete, sourceCounts, targetCounts, stagedDrafts = -1 } = model;
  return (
    <Card className={styles.card}>
      <p>{recordsComplete ? 'سوابق هر دو حساب حفظ می‌شود.' : 'سوابق هر دو حساب پیش از ادغام بررسی می‌شود.'}</p>
      <ul className={styles.records}>
        {records.map(([kind, title]) => (
          <li key={kind}>
            <span className={styles.kind}>{title}</span>
            <span>{zvSentence(`Google: ${countText(sourceCounts?.[kind])}`)}</span>
            <span>{`شماره همراه: ${countText(targetCounts?.[kind])}`}</span>
          </li>
        ))}
        {stagedDrafts >= 0 && (
          <li>
            <span className={styles.kind}>پیش‌نویس‌های این دستگاه</span>
            <span>{countText(stagedDrafts)}</span>
          </li>
        )}
      </ul>
    </Card>
  );
}

/**
 * The children are typed as a string because zvSentence gets them as one text; nested elements
 * would not compile.
 */
function Policy({ icon, title, children }: { icon: IconName; title: string; children: string }) {
  return (
    <Card className={styles.card}>
      <h4 className={styles.title}>
        <Icon name={icon} />
        {title}
      </h4>
      <p>{zvSentence(children)}</p>
    </Card>
  );
}

/**
 * Zero is a real count and is printed; undefined and negative numbers read as still being checked.
 * So 3 gives a Persian 3, while -1 gives the waiting text.
 */
function countText(count: number | undefined): string {
  return count === undefined || count < 0 ? 'در حال بررسی' : persianDecimal(count);
}
