/*
 * Offers the ways on when a proved phone could not be linked: merging the accounts, signing in to
 * the previous one, or trying another phone. PhoneVerificationState decides which of them are open
 * and carries them out, while the card above them explains the situation from the state's flow.
 * Nothing here keeps state or subscribes to it, so the parent has to render again when the state
 * changes.
 */
import { plainText } from '../../../base/plain-text.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import styles from './phone-resolution.module.css';
import type { PhoneVerificationState } from './phone-verification-state.ts';

/** The ways out when a proved phone can't simply be linked. */
export function PhoneResolution({ state }: { state: PhoneVerificationState }) {
  const { route } = useRoute();
  // One flag for all the actions: while any of them makes it true, each action shown is busy. The
  // button back to the account doesn't depend on it.
  const { resolving, resolutionError } = state;
  return (
    <>
      <ResolutionCard state={state} />
      {state.canMerge && (
        <Button icon="merge" decisive busy={resolving} onClick={() => void state.mergeAccounts()}>
          ادغام حساب‌ها
        </Button>
      )}
      {state.canSignInPrevious && (
        <Button icon="login" busy={resolving} onClick={() => void state.signInPrevious()}>
          ورود به حساب قبلی
        </Button>
      )}
      {state.canTryAnotherPhone && (
        <Button variant="outlined" icon="call" busy={resolving} onClick={() => state.tryAnotherPhone()}>
          شماره دیگر
        </Button>
      )}
      {resolutionError !== undefined && (
        <p className={styles.error} role="alert">
          {resolutionError}
        </p>
      )}
      <Button variant="text" onClick={() => void route?.close()}>
        بازگشت به حساب
      </Button>
      {resolving && (
        <div className={styles.busy}>
          <ZvSpinner size={24} label="لطفاً صبر کنید" />
        </div>
      )}
    </>
  );
}

function ResolutionCard({ state }: { state: PhoneVerificationState }) {
  const { resolution, resolutionPhone } = state.flow;
  // The || also replaces an empty string, which ?? would let through as a blank heading. The
  // message below falls back in the same way, and each does so on its own: a title can stand above
  // the standard message.
  const title = plainText(resolution.title) || 'اتصال خودکار انجام نشد';
  const message =
    plainText(resolution.message) ||
    'برای حفظ اطلاعات حساب، اتصال خودکار انجام نشد. می‌توانید مسیر ورود قبلی خود را ادامه دهید یا شماره دیگری انتخاب کنید.';
  return (
    <Card className={styles.card}>
      <Icon name="group" size={28} className={styles.icon ?? ''} />
      <h3>{zvSentence(title)}</h3>
      <p>{zvSentence(message)}</p>
      {resolutionPhone !== undefined && (
        <div>
          <small>شماره تأییدشده</small>
          <bdi dir="ltr" className={styles.phone}>
            {persianPhoneDisplay(resolutionPhone)}
          </bdi>
        </div>
      )}
      <small>حساب فعلی و اطلاعات آن حفظ شده‌اند.</small>
    </Card>
  );
}
