import { useEffect } from 'react';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import type { AuthController } from '../auth-controller.ts';
import type { PendingPhoneSignIn } from '../pending-phone-sign-in.ts';
import { LoginScreen } from './login-screen.tsx';

/** The sign-in page for the account of one phone. The open account stays until the new one takes its place. */
export function PhoneAccountSignIn({ auth, pending }: { auth: AuthController; pending: PendingPhoneSignIn }) {
  const context = useViewContext();
  const { route, isCurrent } = useRoute();
  useEffect(() => {
    const followSource = () => {
      if (pending.committed || pending.sourceCurrent) return;
      pending.cancel();
      afterFrame(() => {
        if (context.isCurrent) route?.close(false);
      });
    };
    // It may have ended under another page.
    if (isCurrent) followSource();
    auth.addListener(followSource);
    return () => auth.removeListener(followSource);
  }, [auth, pending, context, route, isCurrent]);
  useEffect(() => void route?.result.then(() => pending.cancel()), [route, pending]);
  return (
    <LoginScreen
      auth={pending.auth}
      phoneAccount
      initialPhone={pending.phone}
      onAuthenticated={() => pending.commit(() => context.isCurrent)}
    />
  );
}
