import { auth } from './channels/auth.ts';
import { catalogExchange } from './channels/catalog-exchange.ts';
import { catalogRefresh } from './channels/catalog-refresh.ts';
import { files } from './channels/files.ts';
import { googleAccounts } from './channels/google-accounts.ts';
import { homeWidgets } from './channels/home-widgets.ts';
import { launcherBadge } from './channels/launcher-badge.ts';
import { lineExchange } from './channels/line-exchange.ts';
import { location } from './channels/location.ts';
import { marketUpdates } from './channels/market-updates.ts';
import { platform } from './channels/platform.ts';
import { productBle } from './channels/product-ble.ts';
import { productEvents } from './channels/product-events.ts';
import { productPhotoSecurity } from './channels/product-photo-security.ts';
import { productQr } from './channels/product-qr.ts';
import { push } from './channels/push.ts';
import { updates } from './channels/updates.ts';
import type { Host } from './host.ts';

/**
 * The channels that this host can stand in for. All others, such as the phone's own toasts on
 * "zelvora/native_feedback", have no handler, and the application uses its own means.
 */
export const standIns: readonly ((host: Host) => void)[] = [
  auth,
  catalogExchange,
  catalogRefresh,
  files,
  googleAccounts,
  homeWidgets,
  launcherBadge,
  lineExchange,
  location,
  marketUpdates,
  platform,
  productBle,
  productEvents,
  productPhotoSecurity,
  productQr,
  push,
  updates,
];
