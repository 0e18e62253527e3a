/*
 * Lists the devices on which the account is open and signs one out after a question.
 * SessionsScreen holds the state and the sign-out flow, Sessions draws the error, the spinner or
 * the list, and SignOutQuestion hands back a yes or no. When another device was signed out the
 * list is read again; when it was this one, the account is gone and the page closes.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { usePageStack, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { CustomerFeatureGuard } from './customer-feature-guard.tsx';
import styles from './sessions-screen.module.css';
import { SessionsState } from './sessions-state.ts';

/** Shows on which devices the account is open, and ends it on any of them. */
export function SessionsScreen() {
  const { auth } = useAppState();
  const context = useViewContext();
  const stack = usePageStack();
  const { route } = useRoute();
  const state = usePageData(
    () => new SessionsState(auth),
    (state) => void state.load(),
    [],
  );
  // Outlives the guarded part: leaving with this device closes the page.
  const revoke = async (session: JsonObject) => {
    // Going back answers false, and a dialog that closes without an answer counts as a no as well.
    const isSure = await showDialog<boolean>(stack, {
      view: (dialog) => (
        <SignOutQuestion isCurrent={session.current === true} onAnswer={(yes) => dialog.close(yes)} />
      ),
    });
    // The order matters: no request goes out before the yes, nor when the page was left during the
    // question. The second mounted check covers the wait for the shop. A failed sign-out also ends
    // here; its message is in the state and Sessions shows it.
    if (!isSure || !context.mounted || !(await state.revoke(session)) || !context.mounted) return;
    // Read after the sign-out, so it tells what is left: an account that is still there means that
    // another device's session was ended.
    const isOther = auth.hasAccount;
    ZvToast.show(context, isOther ? 'دسترسی آن دستگاه پایان یافت.' : 'از حساب خارج شدید.', {
      kind: 'success',
    });
    // SessionsState.revoke does not take the device out of the list itself; this load brings the
    // new one.
    if (isOther) await state.load();
    else route?.close();
  };
  return (
    <CustomerFeatureGuard>
      <div className={styles.page}>
        <AppBar title="دستگاه‌های متصل" />
        <ZvReadableColumn>
          <Sessions state={state} onRevoke={(session) => void revoke(session)} />
        </ZvReadableColumn>
      </div>
    </CustomerFeatureGuard>
  );
}

function Sessions({ state, onRevoke }: { state: SessionsState; onRevoke: (session: JsonObject) => void }) {
  const { sessions, error, revoking } = useListenable(state);
  // Comes before the list, so a failed reload or sign-out hides devices that the state still
  // knows. The action reads the list again in both cases; it does not repeat the sign-out.
  if (error !== undefined) {
    return (
      <ZvEmpty icon="cloud_off" title={error} actionLabel="تلاش دوباره" onAction={() => void state.load()} />
    );
  }
  // Undefined means that nothing has been read yet. An empty list does not get this far, because
  // SessionsState.ask refuses it.
  if (!sessions) {
    return (
      <div className={styles.loading}>
        <ZvSpinner size={40} label="در حال دریافت نشست‌ها" />
      </div>
    );
  }
  // While one session is being ended the buttons of all rows are busy, in keeping with revoke,
  // which turns down a second call.
  return (
    <div className={styles.sessions}>
      {sessions.map((session) => (
        <Card key={textForm(session.id)}>
          <ListTile
            leading="mobile"
            title={<bdi>{textForm(session.device_name, 'دستگاه')}</bdi>}
            subtitle={session.current === true && 'این دستگاه'}
            trailing={
              <IconButton
                icon="logout"
                label="خروج این دستگاه"
                aria-description={textForm(session.device_name)}
                busy={revoking !== undefined}
                onClick={() => onRevoke(session)}
              />
            }
          />
        </Card>
      ))}
    </div>
  );
}

/**
 * Only reports the choice; the caller closes the dialog with it and acts on it.
 */
function SignOutQuestion({ isCurrent, onAnswer }: { isCurrent: boolean; onAnswer: (yes: boolean) => void }) {
  return (
    <AlertDialog
      title="خروج از حساب؟"
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer(false)}>
            بازگشت
          </Button>
          <Button decisive onClick={() => onAnswer(true)}>
            خروج
          </Button>
        </>
      }
    >
      {isCurrent ? 'از حساب روی این دستگاه خارج می‌شوید.' : 'دسترسی این دستگاه به حساب پایان می‌یابد.'}
    </AlertDialog>
  );
}
