/*
 * Draws the step in which the shopper enters the code that was sent. It keeps no state of its own:
 * what it shows is read from `state` and `state.code`, and every press or edit goes back there.
 * The cells are locked while something is busy or once the code has expired; the main button also
 * needs `linkAllowed`, and asking for another code needs `requestAllowed` and a countdown that has
 * run out.
 */
import type { RefObject } from 'react';
import { persianDigits } from '../../../base/digits.ts';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import styles from './code-step.module.css';
import { ZvLoginAction } from './login-action.tsx';
import type { LoginScreenState } from './login-screen-state.ts';
import { OtpFields } from './otp-fields.tsx';
import { StepTitle } from './step-title.tsx';

/** Takes the code that was sent, from the shopper's hands or from the phone itself. */
export function CodeStep({
  state,
  field,
}: {
  state: LoginScreenState;
  field: RefObject<HTMLInputElement | null>;
}) {
  const { auth, busy, code } = state;
  // Read afresh at each drawing, since they depend on the shop's clock: at 1 second the button for
  // another code is still disabled, at 0 it opens.
  const { expired, retrySeconds, status } = code;
  // The cells submit through this without looking at `linkAllowed`; `verify` checks that, busy and
  // expiry again itself.
  const verify = () => void code.verify();
  const title = 'کد ورود را وارد کنید';
  return (
    <>
      <StepTitle title={title} />
      <div className={styles.phone}>
        <bdi dir="ltr">{persianPhoneDisplay(auth.challenge?.phone ?? '')}</bdi>
        {!state.phoneAccount && (
          <Button variant="text" busy={busy} onClick={() => code.editPhone()}>
            ویرایش شماره
          </Button>
        )}
      </div>
      <OtpFields
        label={title}
        controller={code.digits}
        focusNode={field}
        enabled={!busy && !expired}
        onSubmitted={verify}
        onEdited={() => code.edited()}
        errorText={code.error}
      />
      <p
        className={styles.status}
        data-expired={expired || undefined}
        aria-live={status.isNews ? 'polite' : undefined}
      >
        {status.text}
      </p>
      <ZvLoginAction
        icon="check"
        label={busy ? 'در حال بررسی…' : 'تأیید و ورود'}
        busy={busy}
        onPressed={!expired && state.linkAllowed ? verify : undefined}
      />
      <Button
        variant="text"
        icon="refresh"
        busy={busy}
        disabled={!state.requestAllowed || retrySeconds > 0}
        onClick={() => void code.request({ resend: true })}
      >
        {retrySeconds < 1
          ? 'دریافت دوباره کد'
          : `درخواست دوباره تا ${persianDigits(String(retrySeconds))} ثانیه دیگر`}
      </Button>
    </>
  );
}
