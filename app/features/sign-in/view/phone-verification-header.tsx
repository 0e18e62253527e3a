/*
 * Draws the top of the phone verification page: an icon, a title with a subtitle, the masked email
 * if there is one, and three marks of progress. Everything is worked out from the flow's flags on
 * each draw, and nothing is kept here. verificationWords stands apart from the component because
 * the page also takes its titles from it.
 */
import { Icon } from '../../../toolkit/controls/icon.tsx';
import styles from './phone-verification-header.module.css';
import type { PhoneVerificationState } from './phone-verification-state.ts';

/** Says how far the phone has come, and what is asked for now. */
export function PhoneVerificationHeader({ state }: { state: PhoneVerificationState }) {
  const { flow, auth } = state;
  const { phoneVerified, eligibilityLoaded, reauthRequired } = flow;
  // A phone can be proved without being linked: with resolutionPhone set and phoneVerified false,
  // the first two pills are done and the third is not.
  const isProved = phoneVerified || flow.resolutionPhone !== undefined;
  const { title, subtitle } = verificationWords(state);
  return (
    <div className={styles.header}>
      <div className={styles.sign}>
        <Icon name={isProved ? 'verified' : 'mobile_lock_portrait'} size={30} />
      </div>
      <h2>{title}</h2>
      <p>{subtitle}</p>
      {auth.emailMasked !== '' && (
        <p>
          <bdi dir="ltr">{auth.emailMasked}</bdi>
        </p>
      )}
      <ul className={styles.proofs}>
        <ProofPill label="حساب" done={isProved || (eligibilityLoaded && !reauthRequired)} />
        <ProofPill label="شماره" done={isProved} />
        <ProofPill label="اتصال" done={phoneVerified} />
      </ul>
    </div>
  );
}

/**
 * A pill that is not done gets undefined for data-done, so React leaves the attribute out; false
 * would be written as "false" and still match a style that asks for the attribute alone.
 */
function ProofPill({ label, done }: { label: string; done: boolean }) {
  return (
    <li
      className={styles.proof}
      data-done={done || undefined}
      aria-label={`${label}: ${done ? 'تأیید شده' : 'تکمیل نشده'}`}
    >
      <Icon name={done ? 'check_circle' : 'circle'} size={18} />
      {label}
    </li>
  );
}

/**
 * Picks the words by the first flag that holds, so a linked phone wins over a review, and a review
 * over a new proof of identity. The steps "checking" and "unknown" have no words of their own.
 */
export function verificationWords({ flow }: PhoneVerificationState): { title: string; subtitle: string } {
  if (flow.phoneVerified) {
    return {
      title: 'شماره همراه متصل شد',
      subtitle: 'از این پس با شماره همراه هم به همین حساب وارد می‌شوید.',
    };
  }
  // A review can stand without a known phone; then the title must not claim that the phone is
  // proved.
  if (flow.reviewRequired) {
    return {
      title: flow.resolutionPhone === undefined ? 'اتصال شماره همراه' : 'شماره شما تأیید شد',
      subtitle: 'برای ادامه، مسیر مناسب حساب خود را انتخاب کنید.',
    };
  }
  if (flow.reauthRequired) {
    return { title: 'تأیید هویت حساب', subtitle: 'یک مرحله برای محافظت از حساب فروشگاه شما.' };
  }
  return flow.challenge
    ? {
        title: 'کد تأیید شماره',
        subtitle: 'کد پیامک‌شده را وارد کنید. اتصال فقط با تأیید شما انجام می‌شود.',
      }
    : { title: 'شماره همراه شما', subtitle: 'ورود آسان‌تر با شماره‌ای که به آن دسترسی دارید.' };
}
