import { NotAvailablePage } from '../../../design/not-available-page.tsx';
import type { BackgroundUpdateController } from '../background-update-controller.ts';

/** The page on which the application is updated. */
export function UpdateScreen(_: {
  controller: BackgroundUpdateController;
  /** It can't be left without the update. */
  mandatory?: boolean;
  /** The package whose download begins at once. */
  selectedSha?: string | undefined;
}) {
  return <NotAvailablePage title="به‌روزرسانی برنامه" />;
}
