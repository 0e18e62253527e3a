/*
 * Carries a change of favourites from the touch to the account and tells each stage in one toast.
 * Service and sign-in are settled first, then the hub is changed at once, and only then is the
 * sync awaited. After that wait the session is compared with the one at the start, since the
 * shopper may have changed.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { Product } from '../../../domain/product.ts';
import { requireSignedIn } from '../../sign-in/view/require-signed-in.ts';

/** Adds products to the favourites or removes them, and says how that went; true when the account has it all. */
export async function setProductsFavorite(
  context: PageContext,
  hub: AppState,
  products: Iterable<Product>,
  favorite: boolean,
): Promise<boolean> {
  const { root } = context;
  const { auth } = hub;
  // Copied because the products are gone through several times, and an iterator may give them only
  // once.
  const batch = [...products];
  if (batch.length === 0) return false;
  await hub.ensureBootstrap();
  if (!hub.capability('cloud_favorites')) {
    const message = 'ذخیره علاقه‌ها فعلاً در دسترس نیست. اتصال را بررسی کنید.';
    ZvToast.show(root, message, { kind: 'warning' });
    return false;
  }
  if (!(await requireSignedIn(context, hub)) || !root.mounted) return false;

  // Taken after the sign-in, which may itself have begun a new session.
  const session = auth.sessionIdentity;
  const isSet = ({ id }: Product) => hub.favoriteIds.has(id) === favorite;
  // Has to come before `setFavorite`; afterwards the products would already look set and nothing
  // would be left to undo.
  const changed = batch.filter((product) => !isSet(product));
  // `map` runs to its end before `every` looks, so one refusal does not keep the rest from being
  // set.
  const isApplied = batch.map((product) => hub.setFavorite(product, favorite)).every(Boolean);
  const toast = ZvToast.show(root, 'در حال ذخیره علاقه‌ها…', { kind: 'loading', key: 'favorite-save' });
  const isSynced = await hub.syncFavorites().then(
    () => true,
    () => false,
  );
  // What became of another shopper's wish is nobody's business.
  const isOurs = () => auth.hasAccount && auth.sessionIdentity === session;
  if (!root.mounted || !isOurs()) {
    toast?.dismiss();
    return false;
  }
  if (!isSynced) {
    toast?.update('ذخیره علاقه‌ها کامل نشد. دوباره تلاش کنید.', 'warning');
    return false;
  }

  // `isSet` is asked again at the press: products that were refused, or switched back since, are
  // left out.
  const undo = () => {
    if (isOurs()) void setProductsFavorite(root, hub, changed.filter(isSet), !favorite);
  };
  const options = changed.length > 0 ? { action: { label: 'بازگردانی', onPressed: undo } } : {};
  // Being set in the hub is not enough; a save state other than 'idle' means the account has yet
  // to take it.
  const isSaved = (product: Product) => isSet(product) && hub.favoriteSaveState(product.id) === 'idle';
  if (!isApplied) {
    const message = 'همه تغییرهای علاقه‌ها تأیید نشد. وضعیت حساب و کالاها را بررسی کنید.';
    toast?.update(message, 'warning', options);
    return false;
  }
  if (!batch.every(isSaved)) {
    toast?.update('تغییر علاقه‌ها در انتظار همگام‌سازی است.', 'info', options);
    return false;
  }
  toast?.update(favorite ? 'به علاقه‌ها اضافه شد.' : 'از علاقه‌ها حذف شد.', 'success', options);
  return true;
}

/** Switches a favourite on or off; always on for a shopper who has yet to sign in, whatever the account holds. */
export async function toggleProductFavorite(
  context: PageContext,
  hub: AppState,
  product: Product,
): Promise<void> {
  // `hasAccount` is read before any sign-in, so a shopper who signs in by this touch does not lose
  // a favourite the account already had.
  const favorite = !hub.auth.hasAccount || !hub.favoriteIds.has(product.id);
  await setProductsFavorite(context, hub, [product], favorite);
}
