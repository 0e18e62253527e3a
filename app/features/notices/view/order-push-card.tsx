/*
 * Draws the switch for order push and, once consent is given, a button that fits the push status:
 * settings when permission is required, another synchronization when push is unavailable. Consent
 * and status come from the hub, while `state` decides whether the card may be shown and whether a
 * late answer still concerns its owner.
 */
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import type { AccountNotificationsState } from './account-notifications-state.ts';

/** Switch for push notifications about orders on this phone. */
export function OrderPushCard({ state }: { state: AccountNotificationsState }) {
  const hub = useAppState();
  const context = useViewContext();
  const { isOffered, isConsented, status, message } = useHub((hub) => ({
    isOffered: hub.push !== undefined && hub.capability('push_notifications'),
    isConsented: hub.pushConsented,
    status: hub.push?.status,
    message: hub.push?.message,
  }));
  // Stands below the hooks, because React needs the same hooks in the same order at each render.
  if (!isOffered || !state.allowed) return null;
  const openSettings = async () => {
    // The toast is the fallback for when the call answers false. `mounted` and `isOwner` are
    // looked at after the wait, since the view or the account may have changed meanwhile.
    if ((await hub.openOrderNotificationSettings()) || !context.mounted || !state.isOwner) return;
    ZvToast.show(context, 'تنظیمات اعلان‌های برنامه را در اندروید باز کنید.');
  };
  return (
    <Card>
      <SwitchTile
        title="اعلان سفارش روی این دستگاه"
        subtitle={message ?? 'تغییر وضعیت سفارش را با اعلان گوگل روی این دستگاه ببینید.'}
        leading="notifications_active"
        checked={isConsented}
        onChange={(value) => void hub.setPushConsent(value)}
      />
      {isConsented && status === 'permissionRequired' && (
        <Button variant="text" icon="settings" onClick={() => void openSettings()}>
          تنظیمات اعلان‌ها
        </Button>
      )}
      {isConsented && status === 'unavailable' && (
        <Button variant="text" icon="refresh" onClick={() => void hub.push?.synchronize({ retry: true })}>
          بررسی دوباره
        </Button>
      )}
    </Card>
  );
}
