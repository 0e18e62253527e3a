/*
 * Puts the sign-in card together from `LoginScreenState`: greeting, step labels, the notice about
 * a waiting Google account, the step in hand and the other ways to sign in. `step` picks the
 * component to draw, and the form's own submission is prevented, so the handlers of the controls
 * do the work. On a change of step, `SmoothChange` measures the new layout before it is painted
 * and animates from the sizes it remembered.
 */
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { Switcher } from '../../../design/switcher.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { useNextStep } from '../../../toolkit/pages/use-next-step.tsx';
import { CodeStep } from './code-step.tsx';
import { GoogleLinkNotice, googleLinkTitle } from './google-link-notice.tsx';
import { GoogleMark } from './google-mark.tsx';
import { stepAction } from './login-action.tsx';
import { LoginBrand, StepLabel } from './login-brand.tsx';
import styles from './login-card.module.css';
import type { LoginScreenState } from './login-screen-state.ts';
import { MessengerIcon } from './messenger-icon.tsx';
import { PhoneStep } from './phone-step.tsx';
import { RegistrationStep, registrationTitle } from './registration-step.tsx';

/** What the steps hand the focus to. */
export interface LoginFields {
  /**
   * Only the step in hand is drawn, so whoever moves the focus must allow for a field that is
   * null.
   */
  readonly phone: RefObject<HTMLInputElement | null>;
  readonly code: RefObject<HTMLInputElement | null>;
}

/** The card of the sign-in page: the step in hand, and the other ways to sign in. */
export function LoginCard({ state, fields }: { state: LoginScreenState; fields: LoginFields }) {
  const { auth, step, googlePending } = state;
  // Greeting and labels go by the challenge and not by `step`: whenever no code is awaited, the
  // first label is the active one, whatever step is shown.
  const isCodeStep = auth.challenge !== undefined;
  const notice = useRef<HTMLElement>(null);
  const content = useRef<HTMLDivElement>(null);
  // Two calls with keys of their own, because `googlePending` can change while `step` stays the
  // same, and the other way round.
  useNextStep(notice, String(googlePending), googlePending ? googleLinkTitle : undefined);
  useNextStep(content, step, step === 'registration' ? registrationTitle : undefined);
  // Functions, so that only the component of the current step is created. The `Record` makes the
  // type checker ask for an entry when a step is added.
  const steps: Readonly<Record<typeof step, () => ReactNode>> = {
    phone: () => <PhoneStep state={state} field={fields.phone} />,
    otp: () => <CodeStep state={state} field={fields.code} />,
    registration: () => <RegistrationStep state={state} />,
    completion: () => <CompletionStep state={state} />,
  };
  return (
    <form
      noValidate
      className={styles.card}
      data-key="login-card"
      onSubmit={(event) => event.preventDefault()}
    >
      <LoginBrand verification={isCodeStep} />
      <ol className={styles.steps}>
        <StepLabel number="۱" label="شماره همراه" active={!isCodeStep} done={isCodeStep} />
        <StepLabel number="۲" label="کد تأیید" active={isCodeStep} done={false} />
      </ol>
      {googlePending && <GoogleLinkNotice place={notice} state={state} />}
      <SmoothChange of={step}>
        <Switcher id={step} className={styles.step}>
          <div ref={content} className={styles.content}>
            {steps[step]()}
            <div className={styles.others}>
              {auth.error && <Failure message={auth.error} />}
              <OtherWays state={state} />
            </div>
          </div>
        </Switcher>
      </SmoothChange>
      <p className={styles.footer}>برای گشت‌وگذار در فروشگاه نیازی به ورود نیست.</p>
    </form>
  );
}

/** The ways to sign in without a code. */
function OtherWays({ state }: { state: LoginScreenState }) {
  // Google is offered only while no code is awaited and no Google account is pending; the
  // messengers stay during the code step too. With `phoneAccount` there is neither.
  const { auth, busy, phoneAccount, googlePending } = state;
  if (phoneAccount) return null;
  return (
    <>
      {!auth.challenge && !googlePending && auth.googleServerClientId !== undefined && (
        <Button
          variant="outlined"
          wide
          icon={<GoogleMark />}
          busy={busy}
          onClick={() => void state.signInWithGoogle()}
        >
          ادامه با Google
        </Button>
      )}
      {[...auth.nativeMessengers].map((messenger) => (
        <Button
          key={messenger.name}
          data-key={`sign-in-${messenger.name}`}
          variant="outlined"
          wide
          icon={<MessengerIcon messenger={messenger} size={22} />}
          busy={busy}
          onClick={() => state.startMessagingLogin(messenger)}
        >
          ادامه با {messenger.label}
        </Button>
      ))}
    </>
  );
}

/** Why the last step failed. It may stand below the edge of a long step, so it comes into sight by itself. */
function Failure({ message }: { message: string }) {
  // The effect scrolls this into sight when the message changes. The same text twice in a row
  // doesn't scroll again, unless the paragraph was gone in between.
  const box = useRef<HTMLParagraphElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every message wants to be seen
  useEffect(() => box.current?.scrollIntoView({ block: 'nearest' }), [message]);
  return (
    <p ref={box} className={styles.error} role="alert">
      {message}
    </p>
  );
}

/**
 * Lets the shopper finish by hand when the page has stayed open after the sign-in, for instance
 * because `onAuthenticated` returned false.
 */
function CompletionStep({ state }: { state: LoginScreenState }) {
  return (
    <Button wide busy={state.busy} onClick={() => void state.complete()}>
      {state.completing ? 'در حال تکمیل ورود…' : 'تکمیل ورود به حساب شماره همراه'}
    </Button>
  );
}

/**
 * One timing for both animations, so the height and the button arrive together.
 */
const gliding = { duration: 180, easing: 'ease-out' };

/** Makes one movement of the change to another step: the card takes its new height, and its main button its new place. */
function SmoothChange({ of, children }: { of: string; children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  // What the last pass measured, in a ref because writing it must not cause another drawing. On
  // the first pass `of` is already the current step, so the zeros are replaced before a movement
  // could start from them.
  const shown = useRef({ of, height: 0, buttonAt: 0 });
  // Without a dependency list this runs after every drawing of the component, so the sizes stay
  // current when a step grows, for example by an error. As a layout effect it starts the animation
  // before the new step is painted at its final size.
  useLayoutEffect(() => {
    const element = box.current;
    const stage = element?.firstElementChild;
    if (!element || !(stage instanceof HTMLElement)) return;
    // The picture of the step that goes lies before the one that comes.
    const button = [...stage.querySelectorAll<HTMLElement>(`[${stepAction}]`)].at(-1);
    const { offsetHeight: height } = stage;
    // A step without a marked button, such as the completion step, counts as 0.
    const buttonAt = button?.offsetTop ?? 0;
    const before = shown.current;
    // Stored before the check below, so a pass that animates nothing still sets where the next
    // change starts.
    shown.current = { of, height, buttonAt };
    if (before.of === of || element.closest('[data-reduced-motion]')) return;
    element.animate({ blockSize: [`${before.height}px`, `${height}px`] }, gliding);
    // If the button stood at 300 and now stands at 220, it starts 80px below its new place, where
    // it was last seen, and glides up to it.
    button?.animate({ translate: [`0 ${before.buttonAt - buttonAt}px`, '0 0'] }, gliding);
  });
  return (
    <div ref={box} className={styles.room}>
      {children}
    </div>
  );
}
