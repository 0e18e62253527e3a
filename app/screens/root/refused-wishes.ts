import type { RefusedWish } from '../../app-state/collections/refused-wish.ts';
import { persianDecimal } from '../../base/persian-decimal.ts';
import { ZvToast, type ZvToastHandle } from '../../design/toasts/toast.ts';
import type { ViewContext } from '../../design/view-context.ts';

interface Surroundings {
  /** None while the root screen is not there. */
  readonly context: ViewContext | undefined;
}

/** The message about saving gives way to this one. */
const keys = { cart: 'cart-add', favorite: 'favorite-save', 'no favorite': 'favorite-save' } as const;

/** Says what the shop did not take: it may be long after the shopper wished for it, and on any page. */
export class RefusedWishes {
  private readonly _root: Surroundings;
  private _toast: ZvToastHandle | undefined;
  /** What the message speaks of. */
  private _told: readonly RefusedWish[] = [];

  constructor(root: Surroundings) {
    this._root = root;
  }

  readonly tell = (refused: RefusedWish): void => {
    const { context } = this._root;
    if (!context) return;
    const isMore = this._toast?.isTold === true && this._told[0]?.wish === refused.wish;
    this._told = isMore ? [...this._told, refused] : [refused];
    this._toast = ZvToast.show(context, textOf(refused, this._told.length), {
      kind: 'warning',
      key: keys[refused.wish],
    });
  };
}

function textOf({ wish, product, reason }: RefusedWish, count: number): string {
  const name = product?.name ? `«${firstWords(product.name)}»` : 'کالا';
  const what = count === 1 ? name : `${persianDecimal(count)} کالا`;
  const outcomes = {
    cart: `تغییر ${what} در سبد خرید پذیرفته نشد.`,
    favorite: `${what} به علاقه‌ها اضافه نشد.`,
    'no favorite': `${what} از علاقه‌ها حذف نشد.`,
  };
  return [outcomes[wish], reason].join(' ').trim();
}

/** Names of products are long, and the reason matters more. */
function firstWords(name: string): string {
  const [words = name] = /^.{1,28}(?=\s|$)/.exec(name) ?? [];
  return words === name ? name : `${words}…`;
}
