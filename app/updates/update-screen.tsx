import { ZvEmpty } from '../design/layout.tsx';
import { AppBar } from '../toolkit/controls/app-bar.tsx';
import type { BackgroundUpdateController } from './background-update-controller.ts';
import styles from './update-screen.module.css';

/** The page on which the application is updated. Not available yet, and says so. */
export function UpdateScreen(_: {
  manifest: string | undefined;
  controller?: BackgroundUpdateController;
  /** It can't be left without the update. */
  mandatory?: boolean;
  /** The package whose download begins at once. */
  selectedSha?: string;
}) {
  return (
    <div className={styles['page']}>
      <AppBar title="به‌روزرسانی برنامه" />
      <ZvEmpty icon="system_update_alt" title="این بخش هنوز فعال نیست" />
    </div>
  );
}
