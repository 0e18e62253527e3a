/*
 * Renders the username, the display name and the consent box for passwordless sign-in. The
 * component holds the current `RegistrationIdentity` itself and reports each change to its parent
 * as a whole new object. Errors come from that object, but show only for a field that has been
 * changed. Enter leads from the username to the display name and on to the consent box.
 */
import { useId, useRef, useState } from 'react';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { latinDigitsInput } from '../../../toolkit/controls/text-formatter.ts';
import { passwordlessConsentError, RegistrationIdentity } from '../registration-identity.ts';
import styles from './registration-identity-fields.module.css';

/**
 * Made once outside the component, so each render passes the same array.
 */
const usernameFormatters = [latinDigitsInput];

/**
 * Asks how a new shopper wants to be called. It begins with `identity` and keeps what is typed from then on: give
 * it a new `key` to begin anew.
 */
export function RegistrationIdentityFields({
  identity,
  onChanged,
  enabled,
}: {
  identity: RegistrationIdentity;
  onChanged: (identity: RegistrationIdentity) => void;
  enabled: boolean;
}) {
  const [value, setValue] = useState(identity);
  // A field is judged once the shopper has been at it.
  const [touched, setTouched] = useState({ username: false, displayName: false, consent: false });
  const displayName = useRef<HTMLInputElement>(null);
  // Sits on the wrapper around the tile; the checkbox itself is looked up inside it when the focus
  // is to move there.
  const consent = useRef<HTMLDivElement>(null);
  const change = (part: Partial<RegistrationIdentity>, field: keyof typeof touched) => {
    // The spread yields a plain object, so a `RegistrationIdentity` is built from it again: the
    // fields below read `usernameError` and `displayNameError` from the value.
    const next = { ...value, ...part };
    const changed = new RegistrationIdentity(next.username, next.displayName, next.passwordlessConsent);
    setValue(changed);
    // Only the changed field counts as touched: typing a username leaves an empty display name
    // without an error.
    setTouched({ ...touched, [field]: true });
    // The parent gets the same object that was just stored here, so both judge the same values.
    onChanged(changed);
  };
  const errorId = useId();
  // A box that was never ticked shows no error; one that was ticked and then cleared does. The
  // button's own conditions lie with the parent, so a missing consent can block it before this
  // message appears.
  const isConsentMissing = touched.consent && !value.passwordlessConsent;
  return (
    <div className={styles.fields}>
      <TextField
        data-key="registration-username"
        label="نام کاربری"
        helper="نامی عمومی و دلخواه؛ ۳ تا ۶۰ نویسه با حروف انگلیسی."
        placeholder="username"
        prefix="person"
        dir="ltr"
        enterKeyHint="next"
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="off"
        spellCheck={false}
        formatters={usernameFormatters}
        value={value.username}
        onChange={(username) => change({ username }, 'username')}
        onSubmit={() => displayName.current?.focus()}
        error={touched.username && value.usernameError}
        disabled={!enabled}
      />
      <TextField
        ref={displayName}
        data-key="registration-display-name"
        label="نام نمایشی"
        helper="این نام در حساب و نظرهای شما نمایش داده می‌شود."
        placeholder="نام شما یا فروشگاهتان"
        prefix="badge"
        enterKeyHint="done"
        autoComplete="name"
        autoCapitalize="words"
        value={value.displayName}
        onChange={(displayName) => change({ displayName }, 'displayName')}
        onSubmit={() => consent.current?.querySelector('input')?.focus()}
        error={touched.displayName && value.displayNameError}
        disabled={!enabled}
      />
      <div ref={consent} className={styles.consent} data-key="registration-passwordless-consent">
        <CheckboxTile
          title="می‌خواهم بدون گذرواژه وارد شوم"
          subtitle="با کد پیامکی یا روش ورود تأییدشدهٔ حسابم وارد می‌شوم."
          checked={value.passwordlessConsent}
          invalid={isConsentMissing}
          {...(isConsentMissing && { 'aria-describedby': errorId })}
          disabled={!enabled}
          onChange={(passwordlessConsent) => change({ passwordlessConsent }, 'consent')}
        />
      </div>
      {isConsentMissing && (
        <p id={errorId} className={styles.error} role="alert">
          {passwordlessConsentError}
        </p>
      )}
    </div>
  );
}
