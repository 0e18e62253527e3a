/*
 * Greets with the display name and offers two buttons that open the profile and sessions pages.
 * The name is selected from the auth controller through a listener, so a name saved on the profile
 * page shows up here without the card being told.
 */
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './member-card.module.css';

/** Greets the signed-in shopper, with the ways to what she may change about herself. */
export function MemberCard() {
  const pages = usePages();
  const name = useListenable(useAppState().auth, ({ displayName }) => displayName);
  return (
    <section className={styles.card}>
      <ZvLogo width={52} mark />
      <h2 className={styles.greeting}>
        سلام، <bdi>{name}</bdi>
      </h2>
      <div className={styles.entries}>
        <Button variant="tonal" icon="person" onClick={() => void pages.open({ kind: 'profile' })}>
          مشخصات من
        </Button>
        <Button variant="tonal" icon="devices" onClick={() => void pages.open({ kind: 'sessions' })}>
          نشست‌ها
        </Button>
      </div>
    </section>
  );
}
