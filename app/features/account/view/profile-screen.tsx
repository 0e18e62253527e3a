/*
 * Lets the shopper edit her names behind the account guard. Profile makes a ProfileState for
 * itself, listens to it for the texts, the saving flag and the error, and passes edits and the
 * save back to it. A save that succeeds shows a toast and closes the route; a failed one stays on
 * the page with its message.
 */
import { useEffect, useState } from 'react';
import { useAppState, useHub, usePages } from '../../../app-state/hub-scope.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { CustomerFeatureGuard } from './customer-feature-guard.tsx';
import styles from './profile-screen.module.css';
import { ProfileState, profileFields } from './profile-state.ts';

/** Profile page: the shopper's names, and a link to her addresses. */
export function ProfileScreen() {
  // The form state lives in Profile, below the guard, so none of it exists while the guard shows
  // its notice instead.
  return (
    <CustomerFeatureGuard>
      <Profile />
    </CustomerFeatureGuard>
  );
}

function Profile() {
  const { auth } = useAppState();
  const pages = usePages();
  const context = useViewContext();
  const { route } = useRoute();
  // The initializer runs on mount and not on each render, so typed text is not replaced when the
  // profile changes.
  const [state] = useState(() => new ProfileState(auth));
  useEffect(() => () => state.dispose(), [state]);
  const { fields, saving, error } = useListenable(state);
  // Changes only the label of the button; both cases open the same page.
  const hasBook = useHub((hub) => hub.capability('native_saved_addresses'));
  const save = async () => {
    // Ends here when the save failed, when another one was already running, or when the page was
    // left while the request ran, as there is then nothing to close.
    if (!(await state.save()) || !context.mounted) return;
    ZvToast.show(context, 'مشخصات حساب ذخیره شد.', { kind: 'success' });
    route?.close();
  };
  // The form's own submit is cancelled, which keeps the browser from loading a new page; saving
  // starts from the button's click.
  return (
    <div className={styles.page}>
      <AppBar title="مشخصات من" />
      <ZvReadableColumn>
        <form noValidate className={styles.content} onSubmit={(event) => event.preventDefault()}>
          <SignInWays />
          <Button
            variant="outlined"
            icon="map"
            busy={saving}
            onClick={() => void pages.open({ kind: 'addresses', section: 'billing' })}
          >
            {hasBook ? 'نشانی‌های من' : 'نشانی و اطلاعات تماس'}
          </Button>
          {profileFields.map(({ key, label, autofill }) => (
            <TextField
              key={key}
              label={label}
              autoComplete={autofill}
              autoCapitalize="words"
              value={fields[key]}
              onChange={(text) => state.edit(key, text)}
              disabled={saving}
            />
          ))}
          {error !== undefined && (
            <p className={styles.error} role="alert">
              {error}
            </p>
          )}
          <Button busy={saving} onClick={() => void save()}>
            {saving ? 'در حال ذخیره…' : 'ذخیره مشخصات'}
          </Button>
        </form>
      </ZvReadableColumn>
    </div>
  );
}

/** By what the shopper can prove that this account is hers. */
function SignInWays() {
  const { auth } = useAppState();
  const hasPhone = useListenable(auth, ({ phoneVerified }) => phoneVerified);
  const hasGoogle = useListenable(auth, ({ googleLinked }) => googleLinked);
  // With neither proof the card is left out, so its heading never stands alone.
  if (!hasPhone && !hasGoogle) return null;
  return (
    <Card className={styles.ways}>
      <h2>ورود به حساب</h2>
      {hasPhone && <p>شماره همراه تأیید شده است.</p>}
      {hasGoogle && <p>{zvSentence('ورود با Google به این حساب متصل است.')}</p>}
    </Card>
  );
}
