import type { ReactNode } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvNoticePage } from '../../../design/notice-page.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';

/**
 * Guards every page of the account: it is shown only where accounts exist, and only to the session that opened it.
 */
export function CustomerFeatureGuard({ children }: { children: ReactNode }) {
  const { auth } = useAppState();
  const stack = usePageStack();
  if (auth.privateContextAllowed) return <SessionGuard>{children}</SessionGuard>;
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
