/*
 * Draws the setting as a card whose switch follows the record of the state. A press goes to the
 * state, which asks the shop and reads again, so the switch moves when a new record arrives and
 * not at the press. Without a record the title stands alone, and a button to ask again appears
 * once nothing is under way.
 */
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { ListTile, SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { BaleOrderPreferenceState } from '../bale-order-preference-state.ts';
import styles from './bale-order-preference.module.css';

const title = 'پیام تغییر وضعیت سفارش در بله';

/** Whether the shop writes to the shopper in Bale when an order goes on. Key it by the session. */
export function BaleOrderPreference({ auth }: { auth: AuthController }) {
  // The state notes its session when it is made. Kept over into another sign-in it would stay out
  // of date and the card empty, hence the key.
  const state = usePageData(
    () => new BaleOrderPreferenceState(auth),
    (state) => void state.read(),
    [],
  );
  const { record, busy, notice } = useListenable(state);
  // Listens to auth as well, because the state doesn't announce a sign-out itself.
  const isCurrent = useListenable(auth, () => state.isCurrent);
  // Stands after the hooks, which React needs in the same order at every render.
  if (!isCurrent) return null;
  return (
    <Card className={styles.card}>
      {record ? (
        <SwitchTile
          title={title}
          subtitle={record.disclosure}
          leading="chat_bubble"
          checked={record.enabled}
          disabled={busy}
          onChange={(enabled) => void state.change(enabled)}
        />
      ) : (
        <ListTile title={title} leading="chat_bubble" />
      )}
      <div className={styles.progress}>{busy && <LinearProgress height={2} label="در حال بررسی" />}</div>
      <p role="status" className={styles.notice}>
        {notice}
      </p>
      {!busy && !record && (
        <Button variant="text" className={styles.again} onClick={() => void state.read()}>
          بررسی دوباره
        </Button>
      )}
    </Card>
  );
}
