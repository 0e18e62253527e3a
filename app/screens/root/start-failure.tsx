import { Button } from '../../toolkit/controls/button.tsx';
import styles from './start-failure.module.css';

/** In place of an application that could not start. */
export function StartFailure() {
  return (
    <main className={styles.page}>
      <p className={styles.text}>
        نسخهٔ برنامه قابل تأیید نیست. آن را از همان منبع نصب اولیه دوباره دریافت کنید.
      </p>
      <Button variant="tonal" icon="refresh" onClick={() => location.reload()}>
        تلاش دوباره
      </Button>
    </main>
  );
}
