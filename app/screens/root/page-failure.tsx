import { useEffect, useEffectEvent } from 'react';
import { ZvNoticePage } from '../../design/notice-page.tsx';
import { ZvToast } from '../../design/toasts/toast.ts';
import { useViewContext } from '../../design/use-view-context.tsx';
import type { StackRoute } from '../../toolkit/pages/stack-route.ts';

/** Error page in place of one that could not be drawn. A dialog, sheet or menu closes instead, and a message tells. */
export function PageFailure({ route, retry }: { route: StackRoute; retry: () => void }) {
  if (route.kind !== 'page') return <ClosingFailure route={route} />;
  return (
    <ZvNoticePage
      icon="error"
      title="صفحه باز نشد"
      message="می‌توانید دوباره تلاش کنید یا برگردید."
      actionLabel="تلاش دوباره"
      onAction={retry}
    />
  );
}

function ClosingFailure({ route }: { route: StackRoute }) {
  const context = useViewContext();
  const close = useEffectEvent(() => {
    ZvToast.show(context, 'این بخش باز نشد.', { kind: 'error' });
    route.close();
  });
  useEffect(() => close(), []);
  return null;
}
