/*
 * Shows the last step of sign-in for a phone that has been verified but has no account yet.
 * Everything it shows is derived from `LoginScreenState` and its `auth` on each render; the
 * component keeps no state of its own. Names, terms and notes appear only if the grant or the
 * policy calls for them. What the shopper enters is written back to `state`, and the main button
 * then calls `state.register()`.
 */
import { objectMap } from '../../../base/json.ts';
import { plainText } from '../../../base/plain-text.ts';
import { ZvFold } from '../../../design/fold.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import { ZvLoginAction } from './login-action.tsx';
import type { LoginScreenState } from './login-screen-state.ts';
import { RegistrationIdentityFields } from './registration-identity-fields.tsx';
import styles from './registration-step.module.css';
import { StepTitle } from './step-title.tsx';

export const registrationTitle = 'شماره شما تأیید شد';

/** Opens an account for a phone that has none. */
export function RegistrationStep({ state }: { state: LoginScreenState }) {
  const { auth, busy, identityDraft, registrationEditable: isEditable } = state;
  // The terms are loosely typed JSON, so each part is checked where it is used: `required` counts
  // only when it is exactly `true`, and the text `'true'` would ask for no acceptance.
  const { text, label, required } = objectMap(objectMap(auth.registrationGrant).terms);
  const terms = plainText(text);
  // Once something has been submitted, the same button calls `register()` again, but its label
  // speaks of checking the result.
  const isSent = auth.registrationSubmission !== undefined;
  const asksForNames = auth.registrationIdentityPolicy !== undefined;
  // Without an identity policy no fields are shown, so an invalid draft must not block the button.
  const isFilledIn = !asksForNames || identityDraft.isValid;
  // If any one of these fails, the button gets no handler. With required terms, for instance, a
  // complete draft is not enough until `termsAccepted` is true as well.
  const isAllowed =
    state.linkAllowed &&
    auth.registrationReady &&
    !auth.registrationPolicyUnsupported &&
    isFilledIn &&
    (required !== true || state.termsAccepted);
  return (
    <>
      <Icon name="person_add" size={42} className={styles.sign ?? ''} />
      <StepTitle
        title={registrationTitle}
        text={
          state.googlePending
            ? 'یک حساب با این شماره همراه و Google انتخاب‌شده ایجاد می‌شود. مشخصات تحویل را هنگام خرید کامل می‌کنید.'
            : 'با همین شماره یک حساب در فروشگاه ایجاد می‌شود. مشخصات تحویل را هنگام خرید کامل می‌کنید.'
        }
      />
      {asksForNames && (
        <RegistrationIdentityFields
          key={state.draftRevision}
          identity={identityDraft}
          enabled={isEditable}
          onChanged={(identity) => {
            // The fields keep their own copy and take this draft only when mounted; a new
            // `draftRevision` remounts them with the current draft.
            state.identityDraft = identity;
          }}
        />
      )}
      {auth.registrationPolicyUnsupported && (
        <p className={styles.note}>برای ادامه ثبت‌نام، برنامه را به‌روز کنید.</p>
      )}
      {terms !== '' && <ZvFold title="شرایط حساب">{zvSentence(terms)}</ZvFold>}
      {required === true && (
        <div className={styles.acceptance}>
          <CheckboxTile
            title={plainText(label) || 'شرایط حساب را می‌پذیرم'}
            checked={state.termsAccepted}
            disabled={!isEditable}
            onChange={(accepted) => {
              state.termsAccepted = accepted;
            }}
          />
        </div>
      )}
      {isSent && (
        <p className={styles.note}>اطلاعات درخواست ثبت شده است. برای دریافت نتیجه دوباره بررسی کنید.</p>
      )}
      <ZvLoginAction
        icon="person_add"
        label={isSent ? 'بررسی نتیجه ثبت‌نام' : 'ایجاد حساب و ورود'}
        busy={busy}
        onPressed={isAllowed ? () => void state.register() : undefined}
      />
      {!auth.registrationReady && (
        <p className={styles.note}>مهلت تأیید شماره تمام شده است. دوباره کد ورود بگیرید.</p>
      )}
      <Button variant="text" busy={busy} onClick={() => state.code.editPhone()}>
        تغییر شماره یا دریافت کد جدید
      </Button>
    </>
  );
}
