/*
 * Makes the shop's products out of the articles of the stock list. A seeded draw puts the articles
 * into an order of arrival, and the place in it gives id, article number and age. The other random
 * traits are drawn per article from the seed and a word, unless a special case sets them. Neither
 * the clock nor a random generator is asked, so results can be repeated.
 */
import type { Article } from './articles/article.ts';
import { categories } from './category-tree.ts';
import { chance } from './chance.ts';
import type { ShopModel, ShopProduct } from './shop-product.ts';
import { specialCase } from './special-cases.ts';
import { stockList } from './stock-list.ts';

const day = 86_400_000;
/** The newest article came into the shop on this day. */
const newest = Date.UTC(2026, 11, 20);
const firstId = 1001;
const firstModelId = 500_001;
const conditions = ['original', 'copy', 'refurbished', 'china', 'high_copy', 'copy_china', 'high_copy_china'];

/** Generates the shop's products; the same seed and number always give the same ones. */
export function makeProducts(seed: string, count: number): ShopProduct[] {
  const bySlug = new Map(categories.map((category) => [category.slug, category]));
  const articles = stockList(count)
    .map((article) => ({ article, place: chance(seed, 'arrival', article.part) }))
    .sort((a, b) => a.place - b.place)
    .map(({ article }) => article);
  // Collected beforehand, because photosOf may name an article that comes later in the list.
  const ids = new Map(articles.map((article, place) => [article.part, firstId + place]));
  // Runs on across products, so an additional model shifts the ids of those after it.
  let nextModel = firstModelId;
  return articles.map((article, place): ShopProduct => {
    const category = bySlug.get(article.category);
    if (!category) throw new Error(`No category ${article.category}`);
    const id = firstId + place;
    const sku = String(100_000 + place);
    const special = specialCase(article.part);
    const name = fullName(article);
    // The word separates the draws: another word gives another number, and a reused one would tie
    // two traits together.
    const luck = (what: string) => chance(seed, what, article.part);
    const models = (article.models ?? []).map((model, step): ShopModel => {
      // Only the last model can be sold out, at about 40 percent. If it is the only one, nothing
      // of the product is in stock.
      const sold = step === (article.models?.length ?? 0) - 1 && luck('last model') < 0.4;
      return {
        id: nextModel++,
        sku: `${sku}${String(step + 1).padStart(3, '0')}`,
        name: `${name} - ${model.option}`,
        model,
        place: step,
        price: model.price,
        regularPrice: undefined,
        stock: sold ? 0 : 2 + Math.floor(chance(seed, 'stock', article.part, step) * 60),
        photoRevision: 1,
        photoCount: model.look === article.look ? 0 : 1,
      };
    });
    // An unknown price wins over any currency. An article price of 130,000 becomes 100 cents in
    // USD and 1,300,000 in IRR.
    const price = special?.priceUnknown
      ? undefined
      : special?.currency === 'USD'
        ? Math.round(article.price / 1300) // cents
        : special?.currency === 'IRR'
          ? article.price * 10
          : article.price;
    // A special case can force a sale or forbid it, but without a price or with models there is
    // none.
    const sale = (special?.sale ?? luck('sale') < 0.07) && price !== undefined && models.length === 0;
    // An explicit soldOut decides first, then backOrder, so a product on back order has a stock of
    // 0. Only when both are unset does the draw of 8 percent count, and inStock switches it off.
    const soldOut = special?.soldOut ?? special?.backOrder ?? (!special?.inStock && luck('sold out') < 0.08);
    // Arrivals grow denser towards the newest day. Of 100 articles, place 0 lies 1500 days back,
    // place 50 a quarter of that, 375, and place 99 less than one day. The squared draw likewise
    // favours small stocks: 0.5 gives 61 pieces, not 121.
    return {
      id,
      sku,
      slug: slugOf(article, id),
      article,
      category,
      name,
      price,
      regularPrice: sale ? roundPrice((price ?? 0) * (1.08 + luck('discount') * 0.25)) : undefined,
      currency: special?.currency ?? 'IRT',
      stock: soldOut ? 0 : 1 + Math.floor(luck('stock') ** 2 * 240),
      backOrder: special?.backOrder ?? false,
      condition: conditionOf(article, luck('condition')),
      created:
        newest - Math.floor((1 - place / articles.length) ** 2 * 1500) * day - Math.floor(luck('hour') * day),
      sold: Math.round(article.fame ** 2 * (0.3 + luck('sold'))),
      photoRevision: 1,
      photoCount: photoCount(article, special?.photoTrouble, luck('photos')),
      photoTrouble: special?.photoTrouble,
      photoOwner: ids.get(special?.photosOf ?? '') ?? id,
      photoRoad: special?.photoRoad ?? 'product',
      models,
    };
  });
}

/** Two Latin words in a row would read as one: "مدل" stands between them. */
function fullName({ name, part }: Article): string {
  return /[A-Za-z0-9]$/.test(name) ? `${name} مدل ${part}` : `${name} ${part}`;
}

/**
 * Famous articles, and those with any other trouble, get at least two photos, so that there is
 * something to show it on. Of the rest about 5 percent have none.
 */
function photoCount(article: Article, trouble: string | undefined, luck: number): number {
  if (trouble === 'none' || trouble === 'unavailable') return 0;
  if (article.fame >= 40 || trouble) return luck < 0.5 ? 3 : 2;
  return luck < 0.05 ? 0 : luck < 0.5 ? 1 : 2;
}

function conditionOf(article: Article, luck: number): string | undefined {
  if (!article.part || article.models || !/ics|mosfets|controllers|regulators/.test(article.category))
    return undefined;
  // The two numbers belong to the length of the list: below 0.16 the product stays under 6.88, so
  // the index ends at 6, the last of seven conditions.
  return luck < 0.16 ? conditions[Math.floor(luck * 43)] : undefined;
}

/**
 * "AB 12/3" with id 1008 becomes "ab-12-3-1008". A part without Latin letters or digits falls back
 * to the category, and the id keeps slugs apart.
 */
function slugOf(article: Article, id: number): string {
  const words = article.part
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return `${words || article.category}-${id}`;
}

/**
 * Steps of 10,000 above a million, else of 1000: 1,234,567 gives 1,230,000 and 87,400 gives
 * 87,000.
 */
function roundPrice(price: number): number {
  const step = price > 1_000_000 ? 10_000 : 1000;
  return Math.round(price / step) * step;
}
