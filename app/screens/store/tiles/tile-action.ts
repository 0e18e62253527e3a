import { persianDigits } from '../../../base/digits.ts';
import type { Product } from '../../../domain/product.ts';

/** What the button of a tile offers. */
export interface TileAction {
  /** Putting it in the cart, choosing one of its models, or seeing the product. */
  readonly does: 'add' | 'models' | 'open';
  readonly label: string;
  /** In place of a label that finds no room. */
  readonly shortLabel: string | undefined;
  /** For screen readers. */
  readonly description: string;
  /** Before the label; without one an arrow follows it. */
  readonly icon: 'add' | 'check' | undefined;
  /** It is what the shop wishes for most. */
  readonly primary: boolean;
  /** It stands out among the quieter ones: the product is in the cart, or there is something to choose. */
  readonly emphasized: boolean;
}

export function tileAction(product: Product, { canAdd, quantity }: { canAdd: boolean; quantity: number }) {
  const { purchasable, variationCount } = product;
  const hasModels = product.type === 'variable' && product.inStock;
  const inCart = canAdd && purchasable && quantity > 0;
  const pieces = persianDigits(String(quantity));
  const models = variationCount === undefined ? undefined : `${persianDigits(String(variationCount))} مدل`;
  const label = inCart
    ? `${pieces} در سبد`
    : canAdd && purchasable
      ? 'افزودن'
      : hasModels
        ? (models ?? 'انتخاب مدل')
        : canAdd
          ? 'جزئیات'
          : 'مشاهده';
  const choice = models === undefined ? 'انتخاب مدل' : `انتخاب از ${models}`;
  return {
    does: canAdd && purchasable && !inCart ? 'add' : hasModels ? 'models' : 'open',
    label,
    shortLabel: hasModels ? 'انتخاب' : undefined,
    description: inCart ? `${pieces} عدد در سبد؛ مشاهده و ویرایش محصول` : hasModels ? choice : label,
    icon: inCart ? 'check' : canAdd && purchasable ? 'add' : undefined,
    primary: purchasable && !inCart,
    emphasized: hasModels || inCart,
  } satisfies TileAction;
}
