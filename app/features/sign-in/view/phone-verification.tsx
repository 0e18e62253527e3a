/*
 * Draws the verification page around one PhoneVerificationState and redraws whenever that state
 * tells of a change. The state's step picks one body out of a table, while the header, the spinner
 * and the flow's error are common to them all. The bodies keep nothing themselves: typing and
 * presses go to the state's methods, which change the step and so bring up the next body. Back is
 * also put to the state first, since it may mean a step back instead of leaving.
 */
import { type ReactNode, type RefObject, useRef } from 'react';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { persianPhoneDisplay, persianPhoneInput } from '../../../design/text/phone-numbers.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { useBackGuard, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useNextStep } from '../../../toolkit/pages/use-next-step.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { GoogleMark } from './google-mark.tsx';
import { OtpFields } from './otp-fields.tsx';
import { PhoneResolution } from './phone-resolution.tsx';
import styles from './phone-verification.module.css';
import { PhoneVerificationHeader, verificationWords } from './phone-verification-header.tsx';
import type { PhoneVerificationState, PhoneVerificationStep } from './phone-verification-state.ts';

/**
 * Made once, outside the component, so each draw passes the same array.
 */
const phoneFormatters = [persianPhoneInput];

interface StepProps {
  readonly state: PhoneVerificationState;
}

/** What the shopper sees while a phone is verified. */
export function PhoneVerification({
  state,
  codeField,
}: StepProps & { codeField: RefObject<HTMLInputElement | null> }) {
  // The state is one object changed in place, so React sees no new prop; without this subscription
  // the page would stay as first drawn.
  useListenable(state);
  // The question has an effect of its own: while a code is awaited, refusesBack returns to the
  // phone step and answers true, so it must be asked once for each back.
  useBackGuard(() => state.refusesBack());
  const { flow, step, auth } = state;
  // The Record type makes the compiler ask for a body for each step, so a new step can't be
  // forgotten here. They are functions so that only the current step's elements are made.
  const bodies: Readonly<Record<PhoneVerificationStep, () => ReactNode>> = {
    checking: () => <Checking />,
    unknown: () => <Unknown state={state} />,
    verified: () => <Verified />,
    resolution: () => <PhoneResolution state={state} />,
    google: () => <GoogleStep state={state} />,
    phone: () => <PhoneStep state={state} />,
    code: () => <CodeStep state={state} codeField={codeField} />,
  };
  const content = useRef<HTMLFormElement>(null);
  const isProved = step === 'verified' || step === 'resolution';
  // Just the two proved steps hand over a title; the screen's test expects the form to be focused
  // under that name once the code has been accepted.
  useNextStep(content, step, isProved ? verificationWords(state).title : undefined);
  // While the shopper must prove who they are or choose a way out, flow.error is kept off the foot
  // of the page. GoogleStep shows auth.error in its own place.
  const hasOwnError = flow.reauthRequired || flow.reviewRequired;
  // The form's own submission is prevented, as the browser would otherwise load the page anew and
  // lose the state. Requests start from the fields' and buttons' handlers instead.
  return (
    <div className={styles.page}>
      <AppBar title="تأیید شماره همراه" />
      <ZvReadableColumn maxWidth={560}>
        <form
          ref={content}
          noValidate
          className={styles.content}
          onSubmit={(event) => event.preventDefault()}
        >
          <PhoneVerificationHeader state={state} />
          {bodies[step]()}
          {(state.requestBusy || auth.busy) && (
            <div className={styles.busy}>
              <ZvSpinner size={32} label="لطفاً صبر کنید" />
            </div>
          )}
          {flow.error !== undefined && !hasOwnError && (
            <p className={styles.error} role="alert">
              {flow.error}
            </p>
          )}
        </form>
      </ZvReadableColumn>
    </div>
  );
}

function Checking() {
  return (
    <>
      <LinearProgress />
      <p>در حال بررسی وضعیت تأیید حساب…</p>
    </>
  );
}

/**
 * The button runs the full check again; as long as it runs the step is "checking", so this body
 * gives way to the progress bar.
 */
function Unknown({ state }: StepProps) {
  return (
    <div className={styles.unknown}>
      <Icon name="cloud_off" size={40} />
      <p>{state.flow.eligibilityError}</p>
      <Button variant="outlined" icon="refresh" onClick={() => void state.refreshEligibility()}>
        بررسی دوباره حساب
      </Button>
    </div>
  );
}

function Verified() {
  const { route } = useRoute();
  // Closes without a result, unlike the ways out for another account's phone, which close with
  // true. A caller can tell the two apart.
  return <Button onClick={() => void route?.close()}>ادامه</Button>;
}

/** The shop wants to know once more who this is. */
function GoogleStep({ state }: StepProps) {
  const { auth, flow } = state;
  // Both are needed: a client id for Google in this app, and Google among the account's methods.
  // If either is missing, a text sends the shopper back to the account page in place of the
  // button.
  const isPossible = auth.googleServerClientId !== undefined && flow.methods.includes('google');
  return (
    <>
      <p>
        {zvSentence(
          'ابتدا حساب Google متصل را تأیید کنید. پس از آن شماره همراه را وارد می‌کنید و دریافت کد را خودتان انتخاب می‌کنید.',
        )}
      </p>
      {isPossible ? (
        <Button
          variant="outlined"
          icon={<GoogleMark />}
          busy={flow.busy || auth.busy}
          onClick={() => void state.confirmGoogle()}
        >
          <span>{zvSentence('تأیید با Google')}</span>
        </Button>
      ) : (
        <p>
          تأیید دوباره این حساب فعلاً در دسترس نیست. به صفحه حساب برگردید و با روش ورود قبلی خود وارد شوید.
        </p>
      )}
      {auth.error !== undefined && (
        <p className={styles.error} role="alert">
          {auth.error}
        </p>
      )}
    </>
  );
}

function PhoneStep({ state }: StepProps) {
  // Field and button are locked under the same conditions in which state.request returns at once,
  // so a press can't be silently lost.
  const isReady = state.flow.canRequest && !state.requestBusy;
  const request = () => void state.request();
  return (
    <>
      <p>حساب تأیید شده است. دریافت کد فقط با انتخاب دکمه زیر انجام می‌شود.</p>
      <TextField
        label="شماره همراه"
        prefix="call"
        dir="ltr"
        type="tel"
        autoComplete="tel"
        enterKeyHint="done"
        formatters={phoneFormatters}
        value={state.phone}
        onChange={(text) => {
          // This goes through the state's setter, which notifies and so redraws the field. The
          // text is kept as typed; whether it is a valid phone is judged at the request.
          state.phone = text;
        }}
        onSubmit={request}
        disabled={!isReady}
      />
      <Button busy={state.requestBusy} disabled={!isReady} onClick={request}>
        دریافت کد تأیید
      </Button>
    </>
  );
}

/**
 * The code's cells write straight into state.code, and Enter or the first button checks what
 * stands there. The status line stays in the page even when empty, so that a screen reader notices
 * text appearing in it. The last button is busy under exactly the conditions in which editPhone
 * does nothing.
 */
function CodeStep({ state, codeField }: StepProps & { codeField: RefObject<HTMLInputElement | null> }) {
  const { auth, flow, requestBusy } = state;
  // The state's ticker notifies each second while a challenge is open, which keeps this number
  // moving. At 12 the resend button is locked and shows 12; at 0 it opens. request tests the same
  // number again for a resend.
  const { retrySeconds } = flow;
  const verify = () => void state.verify();
  return (
    <>
      <p className={styles.phone}>
        <bdi dir="ltr">{persianPhoneDisplay(flow.challenge?.phone ?? '')}</bdi>
      </p>
      <OtpFields
        label={verificationWords(state).title}
        controller={state.code}
        focusNode={codeField}
        enabled={!flow.busy}
        onSubmitted={verify}
      />
      <p role="status" className={styles.news}>
        {state.codeFromSms && 'کد وارد شد؛ برای تأیید ادامه دهید.'}
      </p>
      <Button busy={flow.busy} onClick={verify}>
        {state.mergeReview ? 'تأیید شماره' : 'تأیید و اتصال شماره'}
      </Button>
      <Button
        variant="text"
        busy={requestBusy}
        disabled={retrySeconds > 0}
        onClick={() => void state.request({ resend: true })}
      >
        {retrySeconds === 0 ? 'ارسال دوباره کد' : `ارسال دوباره · ${retrySeconds}`}
      </Button>
      <Button variant="text" busy={requestBusy || auth.busy} onClick={() => state.editPhone()}>
        تغییر شماره
      </Button>
    </>
  );
}
