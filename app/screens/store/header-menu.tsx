/*
 * Draws the button with three dots and opens a menu anchored to it. Each entry carries a function
 * as its value, so the menu itself only hands back what was chosen, and `open` then runs it. The
 * entries lead to sheets of the store or switch the product list between grid and rows.
 */
import { useRef } from 'react';
import { useAppState } from '../../app-state/hub-scope.tsx';
import { Icon } from '../../toolkit/controls/icon.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../toolkit/controls/icon-names.ts';
import { showMenu } from '../../toolkit/overlays/show.tsx';
import { useStore } from './store-context.tsx';

/** Overflow menu of a page of products. */
export function HeaderMenu() {
  const hub = useAppState();
  const store = useStore();
  const button = useRef<HTMLButtonElement>(null);
  const open = async () => {
    const { context } = store;
    // Built anew at each opening, so the last entry names the view that the shopper would switch
    // to: with `hub.grid` set it offers rows.
    const entries: readonly [string, IconName, () => void][] = [
      ['دسته‌بندی محصولات', 'category', () => store.openCategories()],
      ['فیلتر و مرتب‌سازی', 'tune', () => store.openFilters()],
      ['نرخ ارز فروشگاه', 'currency_exchange', () => store.openRates()],
      hub.grid
        ? ['نمای ردیفی', 'view_agenda', () => hub.toggleGrid()]
        : ['نمای شبکه‌ای', 'grid_view', () => hub.toggleGrid()],
    ];
    if (!button.current) return;
    const act = await showMenu(context.stack, {
      anchor: button.current,
      label: 'گزینه‌های صفحه',
      items: entries.map(([label, icon, value]) => ({ label, icon: <Icon name={icon} size={18} />, value })),
    });
    // The result is undefined when nothing was chosen, and then nothing runs.
    act?.();
  };
  return (
    <IconButton
      ref={button}
      icon="more_vert"
      label="گزینه‌های صفحه"
      aria-haspopup="menu"
      onClick={() => void open()}
    />
  );
}
