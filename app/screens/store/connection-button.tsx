/*
 * Draws one icon button for three states of the hub: retrying, offline and online. A press asks
 * the store to retry the connection, and the hub's flags decide what is drawn next.
 */
import { useHub } from '../../app-state/hub-scope.tsx';
import { ZvSpinner } from '../../design/loading.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import styles from './connection-button.module.css';
import { useStore } from './store-context.tsx';

/** Refresh button, which also says when the shop is out of reach. */
export function ConnectionButton() {
  const store = useStore();
  const { retrying, offline } = useHub((hub) => ({ retrying: hub.connectionRetrying, offline: hub.offline }));
  // Asked before `offline`, so the spinner wins when both hold. It has no `onClick`, so a press
  // meanwhile starts no second retry.
  if (retrying) {
    return (
      <IconButton icon={<ZvSpinner size={20} />} label="در حال بررسی اتصال و تازه‌سازی صفحه" aria-disabled />
    );
  }
  return (
    <IconButton
      icon={offline ? 'wifi_off' : 'refresh'}
      label={offline ? 'آفلاین؛ محصولات قبلی در دسترس‌اند. تلاش دوباره' : 'به‌روزرسانی محصولات'}
      className={offline ? styles.offline : undefined}
      onClick={() => void store.retryConnection()}
    />
  );
}
