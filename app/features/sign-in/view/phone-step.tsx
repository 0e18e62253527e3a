/*
 * Draws the sign-in step where a phone is typed and a code is asked for. Each value shown comes
 * from the LoginScreenState it is given, and typing goes back through editPhone. Enter in the
 * field and a press of the button run the same local request, which hands the work to state.code
 * and then looks at the error that is left.
 */
import type { RefObject } from 'react';
import { persianPhoneInput } from '../../../design/text/phone-numbers.ts';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { allowCharacters } from '../../../toolkit/controls/text-formatter.ts';
import { say } from '../../../toolkit/say.ts';
import { ZvLoginAction } from './login-action.tsx';
import type { LoginScreenState } from './login-screen-state.ts';
import { StepTitle } from './step-title.tsx';

/**
 * Digits in Latin, Persian and Arabic-Indic forms are let in, with plus, space, parentheses and
 * hyphen; a letter is not in the set.
 */
const phoneFormatters = [allowCharacters(/[0-9۰-۹٠-٩+ ()-]/), persianPhoneInput];

/** Asks for the phone that will get the code. */
export function PhoneStep({
  state,
  field,
}: {
  state: LoginScreenState;
  field: RefObject<HTMLInputElement | null>;
}) {
  const { busy, phoneAccount } = state;
  const request = async () => {
    // The error is kept from before the await, to be compared with state.phoneError afterwards. A
    // first failure finds told undefined and says nothing here; the same text twice is spoken,
    // since an unchanged message alone would give no sign of the second try.
    const { phoneError: told } = state;
    await state.code.request();
    // Nothing has changed on the screen, yet the shopper has asked again.
    if (told !== undefined && state.phoneError === told) say(told);
  };
  return (
    <>
      <StepTitle
        title={phoneAccount ? 'ورود با شماره تأییدشده' : 'شماره همراهتان را وارد کنید'}
        text={
          phoneAccount
            ? 'با کد تازه وارد حساب این شماره می‌شوید. حساب فعلی و اطلاعاتش حفظ می‌شوند؛ حساب‌ها ادغام نمی‌شوند.'
            : 'با کد یک‌بارمصرف وارد حساب کاربری شوید.'
        }
      />
      <TextField
        ref={field}
        label="شماره همراه"
        labelAbove
        placeholder="۰۹۱۲ ۳۴۵ ۶۷۸۹"
        prefix="call"
        dir="ltr"
        type="tel"
        enterKeyHint="done"
        autoComplete="tel"
        value={state.phone}
        onChange={(text) => state.editPhone(text)}
        formatters={phoneFormatters}
        error={state.phoneError}
        readOnly={phoneAccount}
        disabled={busy}
        onSubmit={() => void request()}
      />
      <ZvLoginAction
        icon="arrow_forward"
        iconAlignment="end"
        label={busy ? 'در حال درخواست کد…' : 'دریافت کد ورود'}
        busy={busy}
        onPressed={state.requestAllowed ? () => void request() : undefined}
      />
    </>
  );
}
