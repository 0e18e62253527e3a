import type { ReactNode } from 'react';
import { ZvNoticePage } from '../../../design/notice-page.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';

/**
 * Guards every page of the account: it is shown only where accounts exist, and only to the session that opened it.
 */
export function CustomerFeatureGuard({ auth, children }: { auth: AuthController; children: ReactNode }) {
  const stack = usePageStack();
  if (auth.privateContextAllowed) return <SessionGuard auth={auth}>{children}</SessionGuard>;
  return (
    <ZvNoticePage
      barTitle="حساب کاربری"
      icon="lock"
      title="این بخش هنوز فعال نیست"
      message="می‌توانید به فروشگاه برگردید و محصولات را ببینید."
      actionLabel="بازگشت"
      onAction={() => void stack.maybePop()}
    />
  );
}
