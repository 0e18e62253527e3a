/*
 * Shows the two proofs a merge needs and lets the shopper give them in order, Google before the
 * phone. MergeProofs takes all state from the model and hands each press to the page's callbacks.
 * Until both proofs hold it draws two ProofCards; once they do, it shrinks to two ProvenChips
 * without buttons.
 */
import type { ReactNode } from 'react';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import type { IdentityMergePageProps } from './identity-merge-page.tsx';
import styles from './merge-proofs.module.css';

/** What the shopper has proved, and what is left to prove: one account after the other. */
export function MergeProofs({ model, onVerifyGoogle, onVerifyPhone, googleIcon }: IdentityMergePageProps) {
  const { busy, googleProven, phoneProven, emailMasked, phoneMasked } = model;
  // A proof can also run out again, and then the next render brings the cards back.
  if (googleProven && phoneProven) {
    return (
      <div className={styles.proven}>
        <ProvenChip name="Google" />
        <ProvenChip name="شماره همراه" />
      </div>
    );
  }
  // The phone button stays disabled, with a hint saying why, until Google is proven. If only the
  // Google proof is lost, the phone card still counts as proven and just the Google card offers a
  // button. Both cards share one busy flag, so a check on either side marks both buttons.
  return (
    <>
      <ProofCard
        title="حساب Google"
        sign={googleIcon ?? <Icon name="person" />}
        detail={emailMasked}
        isProven={googleProven}
        action="تأیید Google"
        busy={busy}
        onVerify={onVerifyGoogle}
      />
      <ProofCard
        title="شماره همراه"
        sign={<Icon name="mobile" />}
        detail={phoneMasked && persianPhoneDisplay(phoneMasked)}
        isProven={phoneProven}
        hint={googleProven ? undefined : 'پس از تأیید Google، تأیید شماره فعال می‌شود.'}
        action="تأیید شماره"
        busy={busy}
        disabled={!googleProven}
        onVerify={onVerifyPhone}
      />
      {busy && <LinearProgress label="در حال بررسی" />}
    </>
  );
}

/**
 * The image role with its label makes a screen reader say the name together with its proven state;
 * the check icon alone tells that only to the eye.
 */
function ProvenChip({ name }: { name: string }) {
  return (
    <span role="img" aria-label={`${name} تأیید شده`}>
      <Chip icon="check">{name}</Chip>
    </span>
  );
}

interface ProofCardProps {
  readonly title: string;
  readonly sign: ReactNode;
  /**
   * Left undefined while the address or number is unknown; the line is then not drawn.
   */
  readonly detail: string | undefined;
  readonly isProven: boolean;
  /**
   * Has an effect only while the proof is missing, since a proven card drops its hint.
   */
  readonly hint?: string | undefined;
  readonly action: string;
  readonly busy: boolean;
  readonly disabled?: boolean;
  readonly onVerify: () => void;
}

/**
 * Being proven changes three things at once: the chip turns from lock to check, and the hint and
 * the button go away. A proven card thus offers no way to verify a second time.
 */
function ProofCard({
  title,
  sign,
  detail,
  isProven,
  hint,
  action,
  busy,
  disabled,
  onVerify,
}: ProofCardProps) {
  return (
    <Card className={styles.card}>
      <div className={styles.head}>
        <span className={styles.sign}>{sign}</span>
        <div className={styles.names}>
          <h3 className={styles.title}>{zvSentence(title)}</h3>
          {detail && (
            <bdi dir="ltr" className={styles.detail}>
              {detail}
            </bdi>
          )}
        </div>
        <Chip icon={isProven ? 'check' : 'lock'}>{isProven ? 'تأیید شده' : 'نیاز به تأیید'}</Chip>
      </div>
      {!isProven && hint && <p className={styles.hint}>{zvSentence(hint)}</p>}
      {!isProven && (
        <Button wide variant="tonal" busy={busy} disabled={disabled} onClick={onVerify}>
          <span>{zvSentence(action)}</span>
        </Button>
      )}
    </Card>
  );
}
