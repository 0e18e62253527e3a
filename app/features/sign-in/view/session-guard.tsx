/*
 * Compares the session in which a page was opened with the one that `auth` has now, and shows
 * either the page or a notice with a way back.
 */
import { type ReactNode, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvNoticePage } from '../../../design/notice-page.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { type SessionStanding, sessionStanding } from '../session-standing.ts';

/**
 * Leaving out only `open` makes the compiler ask for a notice whenever a new standing is added.
 */
const notices: Readonly<Record<Exclude<SessionStanding, 'open'>, { title: string; message?: string }>> = {
  'not-active': {
    title: 'این بخش هنوز فعال نیست',
    message: 'فعلاً فروشگاه را مرور کنید؛ ورود و خرید در این محیط هنوز فعال نیست.',
  },
  'merge-open': { title: 'ابتدا نتیجه ادغام حساب‌ها را بررسی کنید' },
  ended: { title: 'نشست شما پایان یافته است' },
  'other-session': {
    title: 'این صفحه به نشست قبلی تعلق دارد',
    message: 'برگردید و صفحه را از حساب فعلی باز کنید.',
  },
};

/**
 * Guards every private page: it is shown only as long as the session that opened it lasts, so that no page acts for
 * somebody who has left.
 */
export function SessionGuard({ children }: { children: ReactNode }) {
  const { auth } = useAppState();
  // The initializer runs on the first render only, so a later sign-in cannot replace the
  // remembered session.
  const [opened] = useState(() => (auth.hasAccount ? auth.sessionId : undefined));
  const standing = useListenable(auth, () => sessionStanding(auth, opened));
  const stack = usePageStack();
  if (standing === 'open') return children;
  return (
    <ZvNoticePage
      barTitle="حساب کاربری"
      icon="lock"
      {...notices[standing]}
      actionLabel="بازگشت"
      onAction={() => {
        // When no page can be popped, the stack is reset, so the button still leads somewhere.
        if (!stack.maybePop()) stack.reset();
      }}
    />
  );
}
