/*
 * Shows the state of `push` as a switch with at most one thing below it: progress while busy, else
 * the way to the settings when permission is blocked, else a retry after a failure. That order
 * matters when several flags are set: busy and failed together show just the progress.
 */
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { StoryPush } from '../story-push.ts';
import styles from './push-tiles.module.css';

/** Whether the phone tells of new stories. */
export function StoryPushTile({ push }: { push: StoryPush }) {
  const context = useViewContext();
  // `canEnable` limits turning on, not off: with `requested` true and `canEnable` false the switch
  // stays usable, so the shopper can still withdraw.
  const { message, requested, busy, failed, permissionBlocked, canEnable } = useListenable(push);
  const openSettings = async () => {
    // The hint is for settings that did not open. `mounted` is read after the wait because the
    // tile may have gone in the meantime, and its context must not be used for a toast then.
    if ((await push.openSettings()) || !context.mounted) return;
    ZvToast.show(context, 'تنظیمات اعلان‌های برنامه را در اندروید باز کنید.');
  };
  return (
    <Card className={styles.card}>
      <SwitchTile
        title="اعلان نگاه‌های تازه"
        subtitle={message}
        leading="star_shine"
        data-key="story-notifications"
        checked={requested}
        disabled={!requested && !canEnable}
        onChange={(value) => void push.setEnabled(value)}
      />
      {busy ? (
        <LinearProgress height={2} label="در حال ذخیرهٔ تنظیمات" />
      ) : permissionBlocked ? (
        <Button variant="text" icon="settings" onClick={() => void openSettings()}>
          تنظیمات اعلان‌ها
        </Button>
      ) : (
        failed && (
          <Button variant="text" icon="refresh" onClick={() => push.retry()}>
            تلاش دوباره
          </Button>
        )
      )}
    </Card>
  );
}
