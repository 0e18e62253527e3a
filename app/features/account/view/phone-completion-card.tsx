import { usePages } from '../../../app-state/hub-scope.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './phone-completion-card.module.css';

/** Asks a shopper who came with Google for a phone, so that the account opens with either. */
export function PhoneCompletionCard({
  onSignInPhone,
  onMerge,
  onVerified,
}: {
  /** Signs in to the account that the phone belongs to; true when that is done. */
  onSignInPhone: (phone: string) => Promise<boolean>;
  /** Makes one account of the two; true when they are one. */
  onMerge?: (() => Promise<boolean>) | undefined;
  onVerified?: () => void;
}) {
  const pages = usePages();
  const verify = async () => {
    const { result } = pages.open({ kind: 'phoneVerification', onSignInPhone, onMerge });
    if ((await result) === true) onVerified?.();
  };
  return (
    <Card className={styles.card}>
      <Icon name="shield_person" size={28} className={styles.icon ?? ''} />
      <div className={styles.words}>
        <h2>حسابتان را کامل کنید</h2>
        <p>
          {zvSentence('شماره همراهتان را تأیید کنید تا ورود با Google و شماره همراه به همین حساب متصل باشد.')}
        </p>
      </div>
      <Button icon="call" onClick={() => void verify()}>
        تأیید شماره همراه
      </Button>
    </Card>
  );
}
