/*
 * Shows how many products are ticked and offers what can be done with all of them: transfer, cart,
 * favorites or ending the selection. The set of ticks belongs to the whole store, while `products`
 * are those of one tab, so the actions work on `shown`, where the two overlap. `TransferMenu` asks
 * for the way of transfer and then calls back. `useSelectionBar` looks after scrolling and focus
 * when the bar comes and goes.
 */
import { useRef } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import type { Product } from '../../../domain/product.ts';
import { sendProductLineExchange } from '../../../features/line-exchange/view/product-line-exchange.tsx';
import { addProductsToCart } from '../../../features/product-actions/view/add-products-to-cart.ts';
import { setProductsFavorite } from '../../../features/product-actions/view/set-products-favorite.ts';
import { Checkbox } from '../../../toolkit/controls/checkbox.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import type { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { showMenu } from '../../../toolkit/overlays/menu.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useStore } from '../store-context.tsx';
import styles from './selection-bar.module.css';
import { useSelectionBar } from './use-selection-bar.tsx';

/** Bulk actions on the products that the shopper has ticked. `products` are those that the tab shows. */
export function SelectionBar({ products, list }: { products: readonly Product[]; list: ListPosition }) {
  const hub = useAppState();
  const { selection, context } = useStore();
  const mayBuy = useHub((hub) => hub.privateContextAllowed);
  // The selection replaces this set at every change and never alters it, so it can serve below as
  // a mark of one moment.
  const ids = useListenable(selection, (ticked) => ticked.ids);
  const bar = useSelectionBar(list, selection);

  const shown = products.filter(({ id }) => ids.has(id));
  const buyable = shown.filter(({ purchasable }) => purchasable);
  // Also true for an empty list (0 of 0), which is why the checkbox asks for the length as well.
  const isWhole = shown.length === products.length;
  // Ticking adds the products of this tab to the set; unticking empties the whole set, including
  // products that another list shows.
  const toggleAll = () => {
    hub.feedback();
    if (isWhole) selection.clear();
    else selection.add(products.map(({ id }) => id));
  };
  // Goes ahead only when every ticked product is shown here: with 3 ticked and 2 of them in this
  // tab, nothing is sent.
  const transfer = () => {
    if (shown.length === 0 || shown.length !== ids.size || hub.clientSupport.blocksStore) return;
    void sendProductLineExchange(context, hub, shown);
  };
  // `buyable` was worked out at the last render, so the ticks can go at once without waiting for
  // the cart. Those on products that cannot be bought go too.
  const addToCart = () => {
    void addProductsToCart(context, hub, buyable);
    selection.clear();
  };
  const addToFavorites = async () => {
    // `ids` is still the set from when she pressed. Comparing the objects notices any change made
    // during the wait, even a tick set and taken away again. If saving fails, the ticks stay.
    const isSaved = await setProductsFavorite(context, hub, shown, true);
    // What she has ticked since then is another matter.
    if (isSaved && context.mounted && selection.ids === ids) selection.clear();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: the buttons belong together, but are no form
    <div ref={bar} className={styles.bar} role="group" aria-label="کالاهای انتخاب‌شده">
      <span className={styles.all}>
        <Checkbox
          aria-label="انتخاب همهٔ کالاهای نمایش‌داده‌شده"
          checked={isWhole && products.length > 0}
          mixed={shown.length > 0 && !isWhole}
          disabled={products.length === 0}
          onChange={toggleAll}
        />
      </span>
      <span className={styles.count} role="status">
        {ids.size} انتخاب
      </span>
      <TransferMenu onTransfer={transfer} />
      <IconButton
        icon="add_shopping_cart"
        label="افزودن کالاهای قابل خرید به سبد"
        disabled={!mayBuy || buyable.length === 0}
        onClick={addToCart}
      />
      <IconButton icon="favorite" label="افزودن انتخاب‌ها به علاقه‌ها" onClick={() => void addToFavorites()} />
      <IconButton icon="close" label="پایان انتخاب" onClick={() => selection.clear()} />
    </div>
  );
}

function TransferMenu({ onTransfer }: { onTransfer: () => void }) {
  const { stack } = useStore().context;
  const button = useRef<HTMLButtonElement>(null);
  const label = 'انتقال کالاهای انتخابی';
  // Waits until the menu closes; without a choice nothing happens. `onTransfer` is the one from
  // when the menu was opened, so it sends the products ticked at that time.
  const open = async () => {
    if (!button.current) return;
    const chosen = await showMenu(stack, {
      anchor: button.current,
      label,
      items: [{ value: 'qr', label: 'انتقال با کد QR', icon: <Icon name="qr_code_2" size={18} /> }],
    });
    if (chosen) onTransfer();
  };
  return (
    <IconButton ref={button} icon="share" label={label} aria-haspopup="menu" onClick={() => void open()} />
  );
}
