/*
 * Shows the switch for the daily renewal of the offline catalog, with a retry button after a
 * failure. The subscription comes from the hub and holds all the state; the switch and the button
 * both call its sync, the button without a new choice.
 */
import { useHub } from '../../../app-state/hub-scope.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { CatalogSubscription } from '../../push/catalog-subscription.ts';
import styles from './settings-screen.module.css';

/** Whether the offline catalog renews itself every day. */
export function CatalogRefresh() {
  const subscription = useHub((hub) => hub.catalogSubscription);
  return subscription ? <Subscription subscription={subscription} /> : null;
}

/**
 * A component of its own, because useListenable is a hook and needs a subscription that exists,
 * while the hub may have none.
 */
function Subscription({ subscription }: { subscription: CatalogSubscription }) {
  const { visible, trial, requested, busy, failed } = useListenable(subscription);
  // The subscription itself decides whether it is shown, so this can be asked only after listening
  // to it.
  if (!visible) return null;
  return (
    <Card className={styles.card}>
      <SwitchTile
        title={trial ? 'آزمون تازه‌سازی روزانهٔ فهرست آفلاین' : 'تازه‌سازی روزانهٔ فهرست آفلاین'}
        subtitle={
          failed
            ? 'ارتباط با سرویس تازه‌سازی کامل نشد.'
            : 'با دریافت پیام روزانه از طریق فایربیس، فهرست عمومی کالاها در اتصال بدون محدودیت حجم تازه می‌شود.'
        }
        leading="sync"
        data-key="catalog-daily-sync"
        checked={requested}
        disabled={busy}
        onChange={(enable) => void subscription.sync({ enable })}
      />
      {failed && !busy && (
        <Button variant="text" icon="refresh" onClick={() => void subscription.sync()}>
          تلاش دوباره
        </Button>
      )}
    </Card>
  );
}
