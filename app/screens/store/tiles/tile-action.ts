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

/** What a product's tile offers the shopper; one with models is never bought from there. */
export function tileAction(
  { type, inStock, purchasable, variationCount }: Product,
  { canAdd, quantity }: { canAdd: boolean; quantity: number },
): TileAction {
  if (type === 'variable' && inStock) {
    const models = variationCount === undefined ? undefined : `${persianDigits(String(variationCount))} مدل`;
    return {
      ...plain('models', models ?? 'انتخاب مدل'),
      shortLabel: 'انتخاب',
      description: models === undefined ? 'انتخاب مدل' : `انتخاب از ${models}`,
      emphasized: true,
    };
  }
  if (!canAdd) return { ...plain('open', 'مشاهده'), primary: purchasable };
  if (!purchasable) return plain('open', 'جزئیات');
  if (quantity === 0) return { ...plain('add', 'افزودن'), icon: 'add', primary: true };
  const pieces = persianDigits(String(quantity));
  return {
    ...plain('open', `${pieces} در سبد`),
    description: `${pieces} عدد در سبد؛ مشاهده و ویرایش محصول`,
    icon: 'check',
    emphasized: true,
  };
}

function plain(does: TileAction['does'], label: string): TileAction {
  return {
    does,
    label,
    description: label,
    shortLabel: undefined,
    icon: undefined,
    primary: false,
    emphasized: false,
  };
}
