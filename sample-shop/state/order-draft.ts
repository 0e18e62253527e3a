/*
 * Turns a cart and the shopper's choices into the lines, obstacles, packages, payment methods and
 * sums of an order. The constructor looks up and prices the lines once, in Toman; the getters work
 * out their answers from those lines and the choices at each reading and store nothing. The rate
 * selected for each package feeds the shipping cost in the totals. Completeness covers packages
 * and payment only, so what the issues report has to be asked for separately.
 */
import { type JsonObject, textForm } from '../../app/base/json.ts';
import type { Catalog } from '../catalog/catalog.ts';
import { chance } from '../catalog/chance.ts';
import { escapeHtml } from '../catalog/description.ts';
import { photoAddress, photosOf } from '../catalog/photos.ts';
import type { Currency, ShopModel, ShopProduct } from '../catalog/shop-product.ts';

/** What the shopper has chosen so far; all of it may be missing. */
export interface OrderChoices {
  /**
   * An empty country gets the same rates as IR.
   */
  readonly country: string;
  readonly state: string;
  /** Rate by package. */
  readonly rates: JsonObject;
  /**
   * Counts only while paymentMethods offers a method with this id.
   */
  readonly paymentMethod: string;
  /**
   * As typed; the getter of the same name on the draft cleans and filters them.
   */
  readonly coupons: readonly string[];
}

interface DraftLine {
  readonly family: ShopProduct;
  /**
   * Missing when the cart names the product itself; name, stock and price then come from the
   * family.
   */
  readonly model: ShopModel | undefined;
  readonly quantity: number;
  /** Toman for one piece; nothing when it has no price now. */
  readonly price: number | undefined;
  /** The shop no longer has it at all. */
  readonly isGone: boolean;
}

interface Rate {
  readonly id: string;
  readonly label: string;
  readonly cost: number;
}

/** The codes that the shop takes, and what each takes off an order. */
export const coupons: Readonly<Record<string, { readonly share?: number; readonly freeShipping?: true }>> = {
  SALAM10: { share: 0.1 },
  POST: { freeShipping: true },
};

/**
 * The index serves as package_id and as the key under which the chosen rate is looked up.
 */
const warehouses = ['انبار تهران', 'انبار اصفهان'] as const;
const courierHome = 'THR';
/**
 * The highest subtotal in Toman, itself included, that can be paid on delivery.
 */
const dearest = 5_000_000;

/** Prices the goods of a cart as an order, under the choices made so far. */
export class OrderDraft {
  private readonly _lines: readonly DraftLine[];
  private readonly _choices: OrderChoices;

  /** `dollar` is its price in Toman. */
  constructor(catalog: Catalog, cart: ReadonlyMap<number, number>, choices: OrderChoices, dollar: number) {
    this._choices = choices;
    this._lines = [...cart].flatMap(([id, quantity]): DraftLine[] => {
      // An id is tried as a model first and then as a product; one that is neither gives no line.
      const owner = catalog.models.get(id);
      const family = owner?.family ?? catalog.products.get(id);
      if (!family) return [];
      const { price } = owner?.model ?? family;
      return [
        {
          family,
          model: owner?.model,
          quantity,
          price: price && inToman(price, family.currency, dollar),
          isGone: !catalog.product(family.id),
        },
      ];
    });
  }

  /** The order's lines as clients read them. */
  get items(): JsonObject[] {
    // A line without a price is listed at 0 here, and issues is what tells the shopper about it.
    return this._lines.map(({ family, model, quantity, price = 0 }) => {
      const { name, sku } = model ?? family;
      // The model's own photos come first, so the family's serve only when the model has none.
      const [photo] = [...photosOf(family, model), ...photosOf(family)];
      return {
        product_id: family.id,
        variation_id: model?.id ?? 0,
        quantity,
        name: escapeHtml(name),
        sku,
        unit_price: String(price),
        line_subtotal: String(price * quantity),
        line_total: String(price * quantity),
        ...(photo && { image: photoAddress(photo, 150) }),
      };
    });
  }

  /** What keeps these goods from being ordered. */
  get issues(): JsonObject[] {
    // Gives at most one message for a line: being gone outranks a missing price, which outranks
    // short stock. With 2 in stock and 3 wanted, the message names the 2 that are left.
    return this._lines.flatMap(({ family, model, quantity, price, isGone }) => {
      const { name, stock } = model ?? family;
      const title = `«${escapeHtml(name)}»`;
      if (isGone) return [{ message: `${title} دیگر در فروشگاه نیست. آن را از سبد بردارید.` }];
      if (price === undefined) return [{ message: `${title} فعلاً قیمت ندارد. آن را از سبد بردارید.` }];
      if (stock >= quantity) return [];
      const left = new Intl.NumberFormat('fa').format(stock);
      return [
        {
          message:
            stock === 0
              ? `${title} تمام شده است. آن را از سبد بردارید.`
              : `از ${title} فقط ${left} عدد مانده است. تعداد آن را کم کنید.`,
        },
      ];
    });
  }

  get coupons(): string[] {
    // Codes are brought into one form before the Set sees them. Otherwise " salam10" and "SALAM10"
    // would both survive and take the share off twice.
    return [...new Set(this._choices.coupons.map((code) => code.trim().toUpperCase()))].filter((code) =>
      Object.hasOwn(coupons, code),
    );
  }

  /** Goods from two warehouses travel apart. */
  get packages(): JsonObject[] {
    const used = new Set(this._lines.map(({ family }) => warehouseOf(family)));
    return [...used].sort().map((warehouse) => {
      const rates = this._ratesFrom(warehouse);
      // A choice holds only while this package still offers it. If "courier" was chosen and the
      // state then changes from THR, the first rate, "post", takes its place. Without any rates
      // there is no selected_rate_id, which keeps isComplete false.
      const chosen = rates.find(({ id }) => id === textForm(this._choices.rates[String(warehouse)]));
      const selected = chosen ?? rates[0];
      return {
        package_id: warehouse,
        name: `ارسال از ${warehouses[warehouse]}`,
        rates: rates.map((rate) => ({ ...rate })),
        ...(selected && { selected_rate_id: selected.id }),
      };
    });
  }

  /**
   * Payment on delivery is judged by the subtotal before discount and shipping, so a coupon cannot
   * bring an order under the limit.
   */
  get paymentMethods(): JsonObject[] {
    const { state } = this._choices;
    return [
      { id: 'online', title: 'پرداخت اینترنتی', description: 'با همهٔ کارت‌های بانکی' },
      {
        id: 'transfer',
        title: 'کارت‌به‌کارت یا واریز بانکی',
        description: 'سفارش پس از تأیید واریز آماده می‌شود.',
      },
      ...(state === courierHome && this._subtotal <= dearest
        ? [{ id: 'delivery', title: 'پرداخت هنگام تحویل', description: 'با کارت، به پیک فروشگاه' }]
        : []),
    ];
  }

  get totals(): JsonObject {
    const subtotal = this._subtotal;
    // Shares are taken from the goods alone, never from shipping. With goods for 450,000, SALAM10
    // and one package by post, the total is 450,000 - 45,000 + 85,000 = 490,000.
    const discount = Math.round(
      this.coupons.reduce((sum, code) => sum + subtotal * (coupons[code]?.share ?? 0), 0),
    );
    const shipping = this._shipping;
    return {
      subtotal: String(subtotal),
      discount: discount > 0 ? String(discount) : null,
      shipping: String(shipping),
      total: String(subtotal - discount + shipping),
    };
  }

  /** Every package has a way to travel, and the order a way to be paid. */
  get isComplete(): boolean {
    return (
      this.packages.every((one) => one.selected_rate_id !== undefined) &&
      this.paymentMethods.some(({ id }) => id === this._choices.paymentMethod)
    );
  }

  private get _subtotal(): number {
    return this._lines.reduce((sum, { price = 0, quantity }) => sum + price * quantity, 0);
  }

  private get _shipping(): number {
    // Free shipping clears the sum only; the packages still list their rates at full cost.
    if (this.coupons.some((code) => coupons[code]?.freeShipping)) return 0;
    // Each package is paid for on its own: two by post cost 170,000.
    return this.packages.reduce((sum, { rates, selected_rate_id: selected }) => {
      const rate = (rates as unknown as Rate[]).find(({ id }) => id === selected);
      return sum + (rate?.cost ?? 0);
    }, 0);
  }

  private _ratesFrom(warehouse: number): Rate[] {
    const { country, state } = this._choices;
    // The order of the rates matters, as packages falls back to the first one.
    if (country === 'AE') return [{ id: 'air', label: 'پست هوایی، ۷ تا ۱۰ روز', cost: 2_400_000 }];
    if (country !== '' && country !== 'IR') return [];
    // The courier leaves only from the first warehouse, so an order split over both may offer it
    // for one package and not the other.
    const isNear = warehouse === 0 && state === courierHome;
    return [
      { id: 'post', label: 'پست پیشتاز، ۲ تا ۵ روز', cost: 85_000 },
      { id: 'express', label: 'ارسال سریع، ۱ تا ۳ روز', cost: 145_000 },
      ...(isNear ? [{ id: 'courier', label: 'پیک فروشگاه، همین امروز', cost: 120_000 }] : []),
    ];
  }
}

function warehouseOf({ id }: ShopProduct): 0 | 1 {
  // The packages are worked out anew at each reading, so a product must get the same number each
  // time or its shipping would shift between calls.
  return chance(id, 'warehouse') < 0.3 ? 1 : 0;
}

function inToman(price: number, currency: Currency, dollar: number): number {
  // Ten rials make one Toman.
  if (currency === 'IRR') return Math.round(price / 10);
  // Dollar prices count in cents and are rounded to whole thousands of Toman. At 60,000 for a
  // dollar, 1999 gives 1,199,400 and becomes 1,199,000. Other currencies pass unchanged.
  return currency === 'USD' ? Math.round((price * dollar) / 100 / 1000) * 1000 : price;
}
