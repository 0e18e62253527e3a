import type { Article, ArticleModel } from './articles/article.ts';
import type { ShopCategory } from './category-tree.ts';

export type Currency = 'IRT' | 'IRR' | 'USD';

/** How a product's photos behave; products of the last three let every state of a picture be seen. */
export type PhotoTrouble = 'none' | 'unavailable' | 'slow' | 'gone' | 'failing';

export type PhotoSlot = 1 | 2 | 3;

/** Which photo the shop's own people want first, and in what order the others follow. */
export interface PhotoChoice {
  /** Nothing leaves it to the shop. */
  readonly default: PhotoSlot | null;
  readonly order: readonly PhotoSlot[];
}

export interface PhotoRoles {
  readonly gallery: PhotoChoice;
  readonly card: PhotoChoice;
}

/** What can change while the shop is open. */
export interface Offer {
  name: string;
  /** Whole units of the currency; nothing: not announced. */
  price: number | undefined;
  /** The price before a sale. */
  regularPrice: number | undefined;
  stock: number;
  /** Rises when the photos are taken anew, which changes their addresses. */
  photoRevision: number;
  /** As long as nobody has chosen, the photos follow each other as they were taken. */
  photoRoles?: PhotoRoles | undefined;
}

export interface ShopProduct extends Offer {
  readonly id: number;
  readonly sku: string;
  readonly slug: string;
  readonly article: Article;
  readonly category: ShopCategory;
  readonly currency: Currency;
  readonly backOrder: boolean;
  readonly condition: string | undefined;
  /** Milliseconds since 1970. */
  readonly created: number;
  /** Pieces sold so far. */
  readonly sold: number;
  /** 0 to 3. */
  readonly photoCount: number;
  readonly photoTrouble: PhotoTrouble | undefined;
  /** The product whose photos it shows; usually itself. */
  readonly photoOwner: number;
  /** Where its pictures lie: by product id, by code, or as plain uploads. */
  readonly photoRoad: 'product' | 'sku' | 'upload';
  /** Empty for all but variable products. */
  readonly models: readonly ShopModel[];
}

export interface ShopModel extends Offer {
  readonly id: number;
  readonly sku: string;
  readonly model: ArticleModel;
  readonly photoCount: number;
  /** Its place among the models, from 0. */
  readonly place: number;
}

export function isVariable(product: ShopProduct): boolean {
  return product.models.length > 0;
}

/** Whether it can be bought, or one of its models can. */
export function inStock(product: ShopProduct): boolean {
  return isVariable(product) ? product.models.some((model) => model.stock > 0) : product.stock > 0;
}

/** The lowest and the highest price of what is in stock; nothing when no price is known. */
export function priceSpan(product: ShopProduct): { low: number; high: number } | undefined {
  const prices = isVariable(product)
    ? product.models.filter((model) => model.stock > 0).map((model) => model.price)
    : product.stock > 0
      ? [product.price]
      : [];
  const known = prices.filter((price) => price !== undefined);
  return known.length > 0 ? { low: Math.min(...known), high: Math.max(...known) } : undefined;
}
