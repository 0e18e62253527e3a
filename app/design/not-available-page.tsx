import { useRoute } from '../toolkit/pages/page-stack-view.tsx';
import { ZvNoticePage } from './notice-page.tsx';

/** Stands for a page that this version does not have yet, and says so. */
export function NotAvailablePage({ title }: { title: string }) {
  const { route, canPop } = useRoute();
  return (
    <ZvNoticePage
      barTitle={title}
      icon="lock"
      title="این بخش هنوز فعال نیست"
      {...(canPop && { actionLabel: 'بازگشت', onAction: () => void route?.stack.maybePop() })}
    />
  );
}
