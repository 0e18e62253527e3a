import type { PhoneMethodName } from '../app/platform/phone-methods.ts';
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

/** Each answers some methods of a phone, and gives their names. */
export const standIns = [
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
] as const;

/** Left out on purpose: the application shows toasts of its own, and the window hears push messages itself. */
type LeftOut =
  `zelvora/native_feedback ${string}` | 'zelvora/push-client/background MessagingBackground#initialized';

type Complete<Forgotten extends never> = Forgotten;
/** A method that is neither answered nor left out does not compile here. */
export type ForgottenMethods = Complete<
  Exclude<PhoneMethodName, ReturnType<(typeof standIns)[number]>[number] | LeftOut>
>;
