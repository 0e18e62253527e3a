import type { AppState } from '../app-state/app-state.ts';
import type { AuthController } from '../auth/auth-controller.ts';
import type { JsonObject } from '../base/json.ts';
import { lazyScreen } from './lazy-screen.tsx';
import { unavailableScreen } from './unavailable-screen.tsx';

/*
 * Every page that opens over the store. The code of each is fetched when it is first opened; those that this
 * version does not have yet say so.
 */

interface OfHub {
  readonly state: AppState;
}
interface OfAccount {
  readonly auth: AuthController;
}

export const ProductScreen = lazyScreen(async () => (await import('./product-screen.tsx')).ProductScreen);
export const CompareScreen = lazyScreen(async () => (await import('./compare-screen.tsx')).CompareScreen);
export const SettingsScreen = lazyScreen(async () => (await import('./settings-screen.tsx')).SettingsScreen);
export const StoreLinkScreen = lazyScreen(
  async () => (await import('./store-link-screen.tsx')).StoreLinkScreen,
);

export const AccountNotificationsScreen = unavailableScreen<
  OfHub & { highlightEventId?: string | undefined }
>('اعلان‌های حساب');
export const AddressesScreen = unavailableScreen<
  OfAccount & { addressMap: JsonObject; locations: boolean; section: 'billing' | 'shipping' }
>('نشانی‌ها');
export const BusinessInfoScreen = unavailableScreen<OfHub & { section: 'about' | 'contact' }>(
  'درباره و تماس با ما',
);
export const CheckoutScreen = unavailableScreen<OfHub>('تسویه حساب');
export const LoginScreen = unavailableScreen<OfAccount>('ورود');
export const MessageCenterScreen = unavailableScreen<OfHub>('پیام‌های پشتیبانی');
export const OrdersScreen = unavailableScreen<OfHub>('سفارش‌ها');
export const ProfileScreen = unavailableScreen<
  OfAccount & { addressMap: JsonObject; locations: boolean; savedAddresses: boolean }
>('ویرایش حساب');
export const RequestFormScreen = unavailableScreen<OfAccount & { kind: 'pcb' | 'foreign' }>('ثبت درخواست');
export const SavedAddressesScreen = unavailableScreen<OfAccount & { addressMap: JsonObject; picks: boolean }>(
  'نشانی‌های ذخیره‌شده',
);
export const StoreRatesScreen = unavailableScreen<OfHub>('نرخ ارز فروشگاه');
