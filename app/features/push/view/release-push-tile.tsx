/*
 * Shows the state of `push` as a switch and passes each change to `push.sync`, keeping no state of
 * its own.
 */
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { DirectReleasePush } from '../direct-release-push.ts';
import styles from './push-tiles.module.css';

/** Whether the phone tells of new versions of the application. */
export function ReleasePushTile({ push }: { push: DirectReleasePush }) {
  // `requested` is what the shopper wants and `phase` how far the phone has got, so the switch can
  // be on while the phase is `permission`. Checking again sends the unchanged `requested` with
  // `retry`, which repeats the attempt without turning the wish around.
  const { phase, requested, description } = useListenable(push);
  // Locks the switch as well as showing the bar, so the tile starts no second `sync` during a
  // connection.
  const isConnecting = phase === 'connecting';
  return (
    <Card className={styles.card}>
      <SwitchTile
        title="اعلان نسخهٔ جدید"
        subtitle={description}
        leading={phase === 'ready' ? 'notifications_active' : 'notifications'}
        checked={requested}
        disabled={isConnecting}
        onChange={(enable) => void push.sync({ enable })}
      />
      {isConnecting && <LinearProgress height={2} label="در حال اتصال" />}
      {(phase === 'permission' || phase === 'unavailable') && (
        <Button
          variant="text"
          icon="refresh"
          onClick={() => void push.sync({ enable: requested, retry: true })}
        >
          بررسی دوباره
        </Button>
      )}
    </Card>
  );
}
