/*
 * Joins the verification state to the page it lives on. It builds a PhoneVerificationState with
 * the app's auth, an SMS reader on the platform's channels and a small page object through which
 * the state can close the page, ask a question or move the focus. The state thus needs no
 * knowledge of React, while PhoneVerification draws it inside the SessionGuard.
 */
import { useRef } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { PageOf } from '../../../app-state/page.ts';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { SmsAutofill } from '../sms-autofill.ts';
import { PhoneVerification } from './phone-verification.tsx';
import { PhoneVerificationState } from './phone-verification-state.ts';
import { SessionGuard } from './session-guard.tsx';

/**
 * Proves a phone and links it to the signed-in account, or shows the way on when it belongs to another one. It
 * closes with true when the shopper has gone that way, or when the phone is proved for a merge of accounts.
 */
export function PhoneVerificationScreen(props: Omit<PageOf<'phoneVerification'>, 'kind'>) {
  const { auth, platform } = useAppState();
  const context = useViewContext();
  const stack = usePageStack();
  const { route } = useRoute();
  // Shared by both sides: the view attaches the ref to the code's cells, and the state focuses it
  // through focusCode.
  const codeField = useRef<HTMLInputElement>(null);
  const state = usePageData(
    () =>
      new PhoneVerificationState({
        ...props,
        auth,
        sms: new SmsAutofill(platform.channels),
        page: {
          // A getter, so the state learns how the page stands at the moment it asks; a plain value
          // would stay as it was when the state was built.
          get isCurrent() {
            return context.isCurrent;
          },
          close: (result) => void route?.close(result),
          confirmSignIn: async () => {
            const answer = showDialog<boolean>(stack, {
              view: (dialog) => <SignInQuestion onAnswer={(yes) => dialog.close(yes)} />,
            });
            // Only a clear yes counts: false or no answer at all means no. The page may also have
            // gone while the question was open, and then a yes must not start a sign-in.
            return (await answer) === true && context.mounted;
          },
          // Does nothing while the code's cells are not drawn, as the ref is then null.
          focusCode: () => codeField.current?.focus(),
          blur: dropFocus,
        },
      }),
    (state) => state.start(),
    [],
  );
  return (
    <SessionGuard>
      <PhoneVerification state={state} codeField={codeField} />
    </SessionGuard>
  );
}

function SignInQuestion({ onAnswer }: { onAnswer: (yes: boolean) => void }) {
  return (
    <AlertDialog
      title="ورود به حساب قبلی"
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer(false)}>
            فعلاً نه
          </Button>
          <Button onClick={() => onAnswer(true)}>ادامه ورود</Button>
        </>
      }
    >
      برای ورود به حساب این شماره، یک کد ورود تازه دریافت می‌کنید. تا تکمیل ورود، حساب فعلی باز می‌ماند. این کار
      حساب‌ها را با هم ادغام نمی‌کند.
    </AlertDialog>
  );
}
