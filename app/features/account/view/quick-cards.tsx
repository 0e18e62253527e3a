/*
 * Shows how many favorites and cart items there are, on two buttons that switch the store to the
 * matching tab. The counts are selected from the hub and handed to QuickCard, which writes them in
 * Persian digits and keeps no state.
 */
import type { CSSProperties } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { persianDigits } from '../../../base/digits.ts';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { useScaledText } from '../../../toolkit/device.tsx';
import styles from './quick-cards.module.css';

/** What the shopper has gathered, with the way there. */
export function QuickCards() {
  const hub = useAppState();
  const { favorites, cart } = useHub(({ favoriteIds, cartCount }) => ({
    favorites: favoriteIds.size,
    cart: cartCount,
  }));
  // True when text of size 14 is scaled to more than one and a half times that: 21 is not yet
  // large, 22 is.
  const isLarge = useScaledText(14) > 21;
  // React would write a false data attribute as the text "false", which a selector for its
  // presence still matches; undefined leaves the attribute out.
  return (
    <div className={styles.cards} data-stacked={isLarge || undefined}>
      <QuickCard
        icon="favorite"
        title="علاقه‌ها"
        count={favorites}
        accent="#e75f7c"
        onTap={() => hub.selectTab(StoreTab.favorites)}
      />
      <QuickCard
        icon="shopping_bag"
        title="سبد خرید"
        count={cart}
        accent="var(--primary)"
        onTap={() => hub.selectTab(StoreTab.cart)}
      />
    </div>
  );
}

function QuickCard({
  icon,
  title,
  count,
  accent,
  onTap,
}: {
  icon: IconName;
  title: string;
  count: number;
  accent: string;
  onTap: () => void;
}) {
  return (
    <button
      type="button"
      className={styles.card}
      style={{ '--accent': accent } as CSSProperties}
      onClick={onTap}
    >
      <Icon name={icon} className={styles.icon ?? ''} />
      <span className={styles.title}>{title}</span>
      <span className={styles.count}>{persianDigits(String(count))} کالا</span>
    </button>
  );
}
