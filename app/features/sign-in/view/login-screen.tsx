import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { useBackGuard, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { MiniAppTelegramSignInButton } from '../../mini-app/view/mini-app-controls.tsx';
import type { AuthController } from '../auth-controller.ts';
import { SmsAutofill } from '../sms-autofill.ts';
import { LoginCard, type LoginFields } from './login-card.tsx';
import palette from './login-palette.module.css';
import styles from './login-screen.module.css';
import { LoginScreenState } from './login-screen-state.ts';
import { NativeMessagingSignIn } from './native-messaging-sign-in.tsx';

export interface LoginScreenProps {
  /** The application's own controller when not given. */
  readonly auth?: AuthController;
  /** Signs in to the account of one certain phone, beside the account that is open. */
  readonly phoneAccount?: boolean;
  /** Somebody may be signed in already: the page is there for another account, which takes that one's place. */
  readonly replacing?: boolean | undefined;
  readonly initialPhone?: string;
  /** What is left to do once the shopper is signed in; the page stays when it answers false. */
  readonly onAuthenticated?: () => Promise<boolean>;
}

/** The page for every way of signing in. It closes with true once the shopper is signed in. */
export function LoginScreen(props: LoginScreenProps) {
  const phone = useRef<HTMLInputElement>(null);
  const code = useRef<HTMLInputElement>(null);
  const fields = useMemo(() => ({ phone, code }), []);
  const state = useLoginScreenState(props, fields);
  useListenable(state);
  useBackGuard(() => state.refusesBack());

  // Signed in, the page only waits to close: it asks for no phone again meanwhile.
  const shown = useRef<ReactNode>(undefined);
  if (!shown.current || state.phoneAccount || !state.signedIn)
    shown.current = <LoginContent state={state} fields={fields} />;
  return shown.current;
}

function LoginContent({ state, fields }: { state: LoginScreenState; fields: LoginFields }) {
  const { auth, messagingLogin, phoneAccount } = state;
  if (messagingLogin) {
    return <NativeMessagingSignIn login={messagingLogin} onClose={() => state.closeMessagingLogin()} />;
  }
  return (
    <div className={classNames(styles.page, palette.palette)} onPointerCancel={hideKeyboard}>
      <AppBar title={phoneAccount ? 'ورود به حساب شماره همراه' : 'ورود به حساب کاربری'} />
      {!phoneAccount && <MiniAppTelegramSignInButton auth={auth} onCompleted={() => state.complete()} />}
      {auth.privateContextAllowed && !auth.isMiniApp ? (
        <LoginCard state={state} fields={fields} />
      ) : (
        <ZvEmpty
          icon="storefront"
          title="به فروشگاه خوش آمدید"
          message={auth.error ?? 'فعلاً فروشگاه را مرور کنید؛ ورود و خرید در این محیط هنوز فعال نیست.'}
        />
      )}
    </div>
  );
}

/** The browser takes a finger over to scroll with it. One that is held on a field is after its text. */
function hideKeyboard({ target }: { readonly target: EventTarget }): void {
  if (!(target instanceof HTMLInputElement)) dropFocus();
}

function useLoginScreenState(props: LoginScreenProps, fields: LoginFields): LoginScreenState {
  const hub = useAppState();
  const context = useViewContext();
  const { route, isCurrent } = useRoute();
  const { auth = hub.auth, phoneAccount, replacing, initialPhone, onAuthenticated } = props;
  const authenticated = useRef(onAuthenticated);
  useLayoutEffect(() => {
    authenticated.current = onAuthenticated;
  });
  const state = useMemo(() => {
    const page = {
      get isCurrent() {
        return context.isCurrent;
      },
      get canPop() {
        return route?.isActive === true && !route.isFirst;
      },
      finish: () => {
        ZvToast.show(context, 'وارد حساب شدید.', { kind: 'success' });
        route?.close(true);
      },
      focus: (field: keyof LoginFields) => fields[field].current?.focus(),
      blur: dropFocus,
    };
    return new LoginScreenState({
      auth,
      page,
      sms: new SmsAutofill(hub.platform.channels),
      phoneAccount,
      replacing,
      initialPhone,
      onAuthenticated: async () => (await authenticated.current?.()) ?? true,
    });
  }, [hub, auth, phoneAccount, replacing, initialPhone, context, route, fields]);
  useEffect(() => {
    state.start();
    return () => state.dispose();
  }, [state]);
  // Under another page it could not close.
  useEffect(() => {
    if (isCurrent) state.authChanged();
  }, [state, isCurrent]);
  useEffect(() => void route?.result.then(() => state.left()), [route, state]);
  return state;
}
