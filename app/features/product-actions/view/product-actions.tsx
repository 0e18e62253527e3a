/*
 * Builds the list of actions for one product from what the hub and the product say at the time of
 * the call. Each entry is either an action or an empty value where it does not apply, and the
 * empty ones are filtered out at the end, so the order written here is the order shown. Labels do
 * not follow later changes; a caller asks again for a fresh list. The favourite and comparison
 * entries can also be had on their own.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { copyObjectText } from '../../../design/objects/copy-object-text.ts';
import { objectLinkActions, type ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { ZvBarcodeIcon } from '../../../design/product/barcode-icon.tsx';
import { Product } from '../../../domain/product.ts';
import { productUrl } from '../../links/page-paths.ts';
import { compareProduct, openProductComparison } from './compare-product.ts';
import { toggleProductFavorite } from './set-products-favorite.ts';

/** What can be done with a product wherever it is shown, as it stands at this moment. */
export function productActions(
  context: PageContext,
  hub: AppState,
  product: Product,
  { onOpen, onSelect }: { onOpen?: (() => void) | undefined; onSelect?: (() => void) | undefined } = {},
): ZvObjectAction[] {
  // Gives back a handler and copies nothing yet; the text is fixed when the list is built.
  const copy = (text: string, confirmation: string) => () => void copyObjectText(context, text, confirmation);
  const { modelLabel, sku } = product;
  // Used for the label and the confirmation alike, so both name the same thing.
  const word = product.partNumber === '' ? 'مدل' : 'پارت‌نامبر';
  const copyCode: ZvObjectAction | undefined =
    sku === ''
      ? undefined
      : { label: 'کپی کد کالا', icon: <ZvBarcodeIcon />, onSelected: copy(sku, 'کد کالا کپی شد.') };
  // Without an address there is no link to share, and the code to copy stands alone; otherwise it
  // is handed over as `beforeShare`.
  const address = productUrl(product)?.toString();
  const actions: readonly (ZvObjectAction | false | undefined)[] = [
    onOpen && { label: 'مشاهده محصول', icon: 'open_in_new', onSelected: onOpen },
    hub.privateContextAllowed && productFavoriteAction(context, hub, product),
    productComparisonAction(context, hub, product),
    Product.hasPublicTitle(product.name.trim()) && {
      label: 'کپی عنوان',
      icon: 'title',
      onSelected: () => void copyProductTitle(context, product),
    },
    modelLabel !== '' && {
      label: `کپی ${word}`,
      icon: 'memory',
      onSelected: copy(modelLabel, `${word} کپی شد.`),
    },
    ...(address === undefined
      ? [copyCode]
      : objectLinkActions(context, address, product.name, { beforeShare: copyCode })),
    onSelect && { label: 'انتخاب چند کالا', icon: 'checklist', onSelected: onSelect },
  ];
  // Drops both `false` and `undefined`, which the conditions above leave behind.
  return actions.filter((action) => typeof action === 'object');
}

export function productFavoriteAction(context: PageContext, hub: AppState, product: Product): ZvObjectAction {
  const isFavorite = hub.favoriteIds.has(product.id);
  return {
    label: isFavorite ? 'حذف از علاقه‌ها' : 'افزودن به علاقه‌ها',
    icon: isFavorite ? 'favorite-fill' : 'favorite',
    // The direction is settled by `toggleProductFavorite` at the press, not by `isFavorite` above.
    onSelected: () => void toggleProductFavorite(context, hub, product),
  };
}

export function productComparisonAction(
  context: PageContext,
  hub: AppState,
  product: Product,
): ZvObjectAction {
  // Read once for label and handler, so the press does what the label says even if the comparison
  // has changed meanwhile.
  const isCompared = hub.isComparing(product.id);
  return {
    label: isCompared ? 'مشاهده مقایسه' : 'افزودن به مقایسه',
    icon: 'compare_arrows',
    onSelected: () => (isCompared ? openProductComparison(context) : compareProduct(context, hub, product)),
  };
}

export function copyProductTitle(context: PageContext, { name }: Product): Promise<void> {
  return copyObjectText(context, name.trim(), 'عنوان کالا کپی شد.');
}
