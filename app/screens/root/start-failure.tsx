import { Button } from '../../toolkit/controls/button.tsx';
import styles from './start-failure.module.css';

/** Error page of an application that could not start. `isDenied`: the phone did not say how it came here. */
export function StartFailure({ isDenied = false }) {
  return (
    <main className={styles.page}>
      <p className={styles.text}>
        {isDenied
          ? 'نسخهٔ برنامه قابل تأیید نیست. آن را از همان منبع نصب اولیه دوباره دریافت کنید.'
          : 'برنامه باز نشد. دوباره تلاش کنید.'}
      </p>
      <Button variant="tonal" icon="refresh" onClick={() => location.reload()}>
        تلاش دوباره
      </Button>
    </main>
  );
}
