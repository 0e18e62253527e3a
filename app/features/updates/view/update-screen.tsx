import { ZvNoticePage } from '../../../design/notice-page.tsx';
import type { BackgroundUpdateController } from '../background-update-controller.ts';

/** The page on which the application is updated. Not available yet, and says so. */
export function UpdateScreen(_: {
  controller: BackgroundUpdateController;
  /** It can't be left without the update. */
  mandatory?: boolean;
  /** The package whose download begins at once. */
  selectedSha?: string | undefined;
}) {
  return (
    <ZvNoticePage barTitle="به‌روزرسانی برنامه" icon="system_update_alt" title="این بخش هنوز فعال نیست" />
  );
}
