import { ZvNoticePage } from '../design/notice-page.tsx';
import { usePageStack } from '../toolkit/pages/page-stack-view.tsx';

/** Stands for a page that is not available yet, and says so. */
export function NotAvailablePage({ title }: { title: string }) {
  const stack = usePageStack();
  return (
    <ZvNoticePage
      barTitle={title}
      icon="lock"
      title="این بخش هنوز فعال نیست"
      actionLabel="بازگشت"
      onAction={() => void stack.maybePop()}
    />
  );
}
