import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import styles from './update-visit-check-screen.module.css';

/** Covers the application while its version, or a file that is ready to be installed, is being checked. */
export function UpdateVisitCheckScreen({ checkingVersion }: { checkingVersion: boolean }) {
  const reducedMotion = useDeviceSettings((settings) => settings.reducedMotion);
  return (
    <div className={styles.page}>
      <div className={styles.content}>
        <ZvLogo width={166} />
        {reducedMotion ? <Icon name="system_update_alt" size={36} /> : <ZvSpinner size={36} />}
        <p className={styles.text} role="status">
          {checkingVersion ? 'در حال بررسی نسخهٔ برنامه…' : 'بررسی فایل آمادهٔ نصب…'}
        </p>
      </div>
    </div>
  );
}
