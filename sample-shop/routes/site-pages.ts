/*
 * Answers shop addresses with complete HTML pages: lists for the front and the categories, and one
 * page for a product. A route finds its products in the catalog or the listing and hands them to a
 * page function, which fills the common frame. What is not found ends in a 404. Names and titles
 * are escaped on their way into the markup, while bodies are passed along as finished HTML.
 */
import { describe, escapeHtml, summarize } from '../catalog/description.ts';
import { photoAddress, photosOf } from '../catalog/photos.ts';
import { inStock, priceSpan, type ShopProduct } from '../catalog/shop-product.ts';
import { type Answer, htmlAnswer, refusal } from '../http/answer.ts';
import type { ShopHost } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { supportLine } from '../state/business.ts';
import { findTarget } from './links.ts';

const hosts: readonly ShopHost[] = ['store', 'web-app'];
/**
 * Writes numbers with Persian digits and separators, so 1234 becomes ۱٬۲۳۴.
 */
const money = new Intl.NumberFormat('fa');

/** Plain pages behind the addresses that shoppers share: the front, a category, a product. */
export function sitePages(shop: Shop): void {
  // A query that filters nothing; each list spreads it and sets only the member it needs.
  const everything = {
    search: '',
    orderBy: 'explore',
    ascending: false,
    category: undefined,
    inStock: false,
    features: [],
    minPrice: undefined,
    maxPrice: undefined,
  };
  // The handler's type is taken from the router's own signature, so it follows any change there.
  const add = (path: string, answer: Parameters<typeof shop.router.add>[2]) =>
    shop.router.add('GET', path, answer, hosts);
  const product = (found: ShopProduct | undefined): Answer =>
    found ? htmlAnswer(productPage(shop, found)) : refusal(404, 'page_not_found');

  const front = (request: { query: URLSearchParams }) => {
    const search = request.query.get('s') ?? '';
    // An empty search lists everything under the shop's name; otherwise the searched words are the
    // title.
    return htmlAnswer(listPage(search || 'فروشگاه زلورا', shop.listing.find({ ...everything, search })));
  };
  add('/', front);
  add('/shop', front);
  // An id that belongs to no product is tried as a model's, which leads to the page of its family.
  add('/product/id/:id', (request) =>
    product(shop.catalog.product(request.id()) ?? shop.catalog.models.get(request.id())?.family),
  );
  add('/product/:slug', (request) =>
    product(shop.catalog.list.find(({ slug }) => slug === request.params.slug)),
  );
  add('/product-category/*', (request) => {
    // The split keeps empty parts: /product-category/a/ arrives as "", "product-category", "a",
    // "".
    const target = findTarget(shop.catalog, request.path.split('/'));
    // Without a target, 0 is looked up, which must match no category for the 404 to follow.
    const category = shop.catalog.category(target?.id ?? 0);
    if (!category) return refusal(404, 'page_not_found');
    return htmlAnswer(listPage(category.name, shop.listing.find({ ...everything, category: category.id })));
  });
  // A shared photo leads here with its key in the fragment.
  add('/:id', (request) =>
    product(shop.catalog.product(request.id()) ?? shop.catalog.models.get(request.id())?.family),
  );
}

/**
 * The title is escaped here, so callers give it raw; the body is not, so they must escape its text
 * themselves.
 */
function page(title: string, body: string): string {
  return `<!doctype html><html lang="fa" dir="rtl"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escapeHtml(title)}</title>
<style>body{font:16px/1.8 Vazirmatn,Tahoma,sans-serif;margin:0 auto;max-width:960px;padding:16px;color:#1d2733;background:#f6f8fa}a{color:#14549c;text-decoration:none}
ul.shelf{display:grid;grid-template-columns:repeat(auto-fill,minmax(160px,1fr));gap:12px;padding:0;list-style:none}.shelf li,.card{background:#fff;border-radius:14px;padding:12px}
img{width:100%;border-radius:10px}table{border-collapse:collapse}td,th{border:1px solid #d5dde5;padding:4px 10px;text-align:start}pre{direction:ltr;text-align:left;overflow:auto;background:#eef2f6;padding:12px;border-radius:10px}</style>
<p><a href="/">فروشگاه زلورا</a></p>${body}<footer>${supportLine}</footer></html>`;
}

function listPage(title: string, products: readonly ShopProduct[]): string {
  // Only the first 60 products get a tile, but the count above them is of all that were found: 75
  // products show as 75 with 60 tiles.
  const items = products
    .slice(0, 60)
    .map(
      (product) =>
        `<li><a href="/product/${product.slug}/">${photo(product, 300)}${escapeHtml(product.name)}</a><br>${priceText(product)}</li>`,
    );
  return page(
    title,
    `<h1>${escapeHtml(title)}</h1><p>${money.format(products.length)} کالا</p><ul class="shelf">${items.join('')}</ul>`,
  );
}

function productPage(shop: Shop, product: ShopProduct): string {
  return page(
    product.name,
    `<div class="card"><h1>${escapeHtml(product.name)}</h1><div style="max-width:420px">${photo(product, 600)}</div><p>${escapeHtml(summarize(product))}</p><p><b>${priceText(product)}</b></p>${describe(shop.catalog, product)}</div>`,
  );
}

/** The same picture, asked of this host: a browser on this machine does not know the media host's name. */
function photo(product: ShopProduct, width: 300 | 600): string {
  const [first] = photosOf(product);
  // Taking only the pathname drops the host and any query. A product without photos gets no image
  // element.
  return first ? `<img alt="" loading="lazy" src="${new URL(photoAddress(first, width)).pathname}">` : '';
}

function priceText(product: ShopProduct): string {
  // Stock is checked first, so a product that is sold out shows no price even if it has one.
  if (!inStock(product)) return 'ناموجود';
  const span = priceSpan(product);
  if (!span) return 'قیمت: تماس بگیرید';
  // The word for USD means cents, so an amount of 1250 is printed as ۱٬۲۵۰ سنت and not divided by
  // 100.
  const unit = { IRT: 'تومان', IRR: 'ریال', USD: 'سنت' }[product.currency];
  // The word for "from" is put first only if the prices differ; the high price itself is not
  // shown.
  return `${span.low < span.high ? 'از ' : ''}${money.format(span.low)} ${unit}`;
}
