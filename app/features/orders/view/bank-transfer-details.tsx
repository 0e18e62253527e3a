/*
 * Shows the instructions and accounts for a bank transfer on one card. Each account becomes a list
 * of labelled fields, and a field marked as a code also gets a button that copies its value.
 */
import { copyObjectText } from '../../../design/objects/copy-object-text.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Divider } from '../../../toolkit/controls/divider.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import type { BankAccountField, BankTransfer } from '../bank-transfer.ts';
import styles from './bank-transfer-details.module.css';

/** How to pay an order by bank transfer; nothing when its payment waits for none. */
export function BankTransferDetails({ transfer }: { transfer: BankTransfer | undefined }) {
  if (!transfer) return null;
  return (
    <Card className={styles.card}>
      <h2 className={styles.title}>
        <Icon name="account_balance" />
        اطلاعات واریز
      </h2>
      {transfer.instructions !== '' && (
        <p className={styles.instructions}>{zvSentence(transfer.instructions)}</p>
      )}
      {transfer.accounts.map((fields, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an account is known by its place alone
        <div key={place} className={styles.account}>
          <Divider />
          <dl className={styles.fields}>
            {fields.map((field) => (
              <AccountField key={field.key} field={field} name={`bank-${place}-${field.key}`} />
            ))}
          </dl>
        </div>
      ))}
    </Card>
  );
}

/**
 * The name is built from the account's place and the field's key, so the same field in two
 * accounts keeps two names: `bank-0-…` and `bank-1-…`.
 */
function AccountField({ field: { label, value, isCode }, name }: { field: BankAccountField; name: string }) {
  const context = useViewContext();
  // The value is copied just as it is shown. If that fails, the message asks the shopper to select
  // the text by hand.
  const copy = () =>
    void copyObjectText(context, value, `${label} کپی شد.`, {
      failureMessage: 'کپی انجام نشد؛ متن را انتخاب کنید.',
    });
  // A code is laid out from left to right, as its groups could otherwise change places within
  // right-to-left text.
  return (
    <div className={styles.field}>
      <dt>{label}</dt>
      <dd data-key={name} dir={isCode ? 'ltr' : undefined}>
        {value}
      </dd>
      {isCode && (
        <dd className={styles.copy}>
          <IconButton icon="content_copy" label={`کپی ${label}`} onClick={copy} />
        </dd>
      )}
    </div>
  );
}
