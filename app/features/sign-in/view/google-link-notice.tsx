/*
 * Tells the shopper that a Google account waits for a confirmed phone number, and takes the
 * consent to link the two. The wording depends on whether an account of the shop was already
 * found. The checkbox comes only when `googlePhoneLinkReady` holds, and is locked while a
 * registration is being submitted. When Google's confirmation no longer suffices for a new message
 * and no code is awaited, a hint asks for it again.
 */
import type { Ref } from 'react';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import styles from './google-link-notice.module.css';
import type { LoginScreenState } from './login-screen-state.ts';

/**
 * Shared with the card, which hands the same words to `useNextStep` while Google is pending.
 */
export const googleLinkTitle = 'تکمیل ورود با Google';

/** Notice that a Google account waits for its phone, with the shopper's consent to link the two. */
export function GoogleLinkNotice({ place, state }: { place: Ref<HTMLElement>; state: LoginScreenState }) {
  const { auth, busy } = state;
  return (
    <section ref={place} className={styles.notice}>
      <h2 className={styles.title}>{zvSentence(googleLinkTitle)}</h2>
      <p>
        {zvSentence(
          auth.googleContinuation?.existingAccountDetected
            ? 'حساب فروشگاه شما پیدا شد. شماره همراه خودتان را تأیید کنید تا Google به همان حساب متصل شود.'
            : 'شماره همراه خودتان را تأیید کنید تا ورود با Google و شماره همراه، به یک حساب فروشگاه متصل شوند.',
        )}
      </p>
      {auth.googlePhoneLinkReady && (
        <div data-key="google-phone-link-consent">
          <CheckboxTile
            title={zvSentence('با اتصال این Google به حساب شماره همراه تأییدشده موافقم.')}
            checked={state.linkConsent}
            disabled={busy || auth.registrationSubmission !== undefined}
            onChange={(consent) => {
              // Kept in the page's state because `LoginCode.verify` reads it from there at the
              // moment it sends the code.
              state.linkConsent = consent;
            }}
          />
        </div>
      )}
      {!auth.googlePhoneRequestReady && !auth.challenge && (
        <p>
          {zvSentence(
            'اعتبار تأیید Google رو به پایان است. پیش از دریافت پیامک، Google را دوباره تأیید کنید.',
          )}
        </p>
      )}
      <Button variant="text" busy={busy} onClick={() => void state.cancelGoogle()}>
        <span>{zvSentence('لغو اتصال Google')}</span>
      </Button>
    </section>
  );
}
