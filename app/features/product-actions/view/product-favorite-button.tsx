/*
 * Draws the heart of a product from two values in the hub: whether it is a favourite and how far
 * saving has come. While a save runs or waits, a sign takes the place of the heart and the label
 * says so as well. A press goes to `toggleProductFavorite`, and the new look comes back through
 * the hub, so the button keeps no state of its own.
 */
import type { ReactNode } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import type { CollectionSaveState } from '../../../data/collections/collection-save-state.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import type { Product } from '../../../domain/product.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import styles from './product-favorite-button.module.css';
import { toggleProductFavorite } from './set-products-favorite.ts';

/**
 * A save state without an entry gives undefined, which leaves the plain label and the heart.
 */
const statuses: Readonly<Partial<Record<CollectionSaveState, string>>> = {
  saving: 'در حال ذخیره…',
  queued: 'در انتظار همگام‌سازی',
};

const heartsOf = (size: number) => ({
  full: <Icon name="favorite-fill" size={size} className={styles.favorite ?? ''} />,
  empty: <Icon name="favorite" size={size} />,
});
/**
 * Made once and shared by all buttons: React can skip an element that is the very same object as
 * before.
 */
const small = heartsOf(21);
const large = heartsOf(24);
const signs: Readonly<Partial<Record<CollectionSaveState, ReactNode>>> = {
  saving: <SavingRing />,
  queued: <Icon name="cloud_upload" size={21} />,
};

const takesEachTap = { 'data-repeats': true };

/** The heart of a product: whether it is a favourite, and whether the account has that yet. */
export function ProductFavoriteButton({
  product,
  compact = false,
}: {
  product: Product;
  /** For tiles and galleries. */
  compact?: boolean;
}) {
  const hub = useAppState();
  const context = usePageContext();
  const { id } = product;
  // Only these two values are picked, as a list may hold many hearts and most changes in the hub
  // concern none of them.
  const { isFavorite, save } = useHub((hub) => ({
    isFavorite: hub.favoriteIds.has(id),
    save: hub.favoriteSaveState(id),
  }));
  // Stands after the hooks above, which have to run in the same order at every render.
  if (!hub.privateContextAllowed) return null;
  const status = statuses[save];
  const label = isFavorite ? 'حذف از علاقه‌ها' : 'افزودن به علاقه‌ها';
  const hearts = compact ? small : large;
  const heart = isFavorite ? hearts.full : hearts.empty;
  return IconButton({
    ...takesEachTap,
    icon: signs[save] ?? heart,
    label: status ? `${label} · ${status}` : label,
    'aria-live': status ? 'polite' : undefined,
    'aria-description': product.name,
    // The finger sees its press answered first, since a list of favourites changes as a whole.
    onClick: () => void afterFrame(() => void toggleProductFavorite(context, hub, product)),
  });
}

/**
 * A component of its own because `signs` is built outside any render, where a hook can not be
 * called. With reduced motion the ring gets a fixed value of 0.75.
 */
function SavingRing() {
  const isStill = useDeviceSettings((settings) => settings.reducedMotion);
  return <ZvSpinner size={19} {...(isStill && { value: 0.75 })} />;
}
