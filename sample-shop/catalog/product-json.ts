/*
 * Builds the JSON of products and their models, each in a short form for lists and a full form for
 * a page. The full form spreads the short one first and then overrides some of its fields, so the
 * order inside those object literals decides the result. Small helpers further down shape stock,
 * prices, condition and choices, which keeps the forms alike. A model borrows what it lacks from
 * its family, and photos may come from yet another product named as their owner. Amounts are
 * written as strings, with an empty string where there is no price.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject, JsonValue } from '../../app/base/json.ts';
import { persianDate } from '../../app/base/persian-dates.ts';
import type { Catalog } from './catalog.ts';
import { contentQuality } from './content-quality.ts';
import { describe, hasDescription, summarize } from './description.ts';
import { cardPhotoJson, cardPhotoOf, photoJson, photosOf } from './photos.ts';
import { pinoutOf } from './pinout.ts';
import { productFiles } from './product-files.ts';
import {
  type Currency,
  inStock,
  isVariable,
  priceSpan,
  type ShopModel,
  type ShopProduct,
} from './shop-product.ts';

/**
 * Persian and English words for each condition key. A key that is not listed here makes
 * conditionJson leave the condition out.
 */
const conditionNames: Readonly<Record<string, readonly [fa: string, en: string]>> = {
  original: ['اصل', 'Original'],
  copy: ['کپی', 'Copy'],
  high_copy: ['های‌کپی', 'High Copy'],
  refurbished: ['بازسازی‌شده', 'Refurbished'],
  china: ['نسخهٔ چین', 'China variant'],
  copy_china: ['کپی، نسخهٔ چین', 'Copy · China variant'],
  high_copy_china: ['های‌کپی، نسخهٔ چین', 'High Copy · China variant'],
};

/** What a model is chosen by, as the shop's attribute is named in addresses. */
const choiceSlugs: Readonly<Record<string, string>> = {
  رنگ: 'pa_color',
  'رنگ نور': 'pa_light-color',
  'رنگ نوشته': 'pa_text-color',
  'رنگ بدنه': 'pa_body-color',
  'تعداد کانال': 'pa_channels',
  'حافظهٔ رم': 'pa_ram',
  ظرفیت: 'pa_capacity',
  اندازه: 'pa_size',
  طول: 'pa_length',
  مقدار: 'pa_value',
};

/** A product as listings and the offline copy carry it: what cards, search and filters need, and no more. */
export function listingRow(catalog: Catalog, product: ShopProduct): JsonObject {
  const variable = isVariable(product);
  const source = photoSource(catalog, product);
  const photo = cardPhotoOf(source);
  // A family lists at most 8 of its models but counts them all: with 12 models, variation_count is
  // 12 and variations has 8 entries. It gives no stock_quantity, as pieces are counted per model.
  // Optional fields are spread in only when they apply, so they are absent rather than empty.
  return {
    id: product.id,
    parent_id: 0,
    type: variable ? 'variable' : 'simple',
    name: product.name,
    ...conditionJson(product.condition, product.name),
    sku: product.sku,
    part_number: product.article.part,
    permalink: `https://${buildSettings.storeHost}/product/${product.slug}/`,
    ...stockJson(inStock(product), product.backOrder, variable ? undefined : product.stock),
    prices: pricesJson(product),
    attributes: product.article.specs.map(([name, value]) => ({ name, terms: [{ name: value }] })),
    ...(product.article.aliases.length > 0 && { aliases: [...product.article.aliases] }),
    ...(variable && {
      variation_count: product.models.length,
      variations: product.models.slice(0, 8).map(({ id, sku }) => ({ id, sku })),
    }),
    ...featureFlags(product),
    category_ids: [product.category.id],
    categories_complete: true,
    images: photo ? [cardPhotoJson(photo)] : [],
    ...(photo && source.photoRoles && { card_image: cardPhotoJson(photo) }),
    ...photoStatus(product),
  };
}

/** A product as its own page shows it, everything settled. */
export function productDetail(catalog: Catalog, product: ShopProduct, now: number): JsonObject {
  const source = photoSource(catalog, product);
  // The listing row asks for the same pinout for its flags; the diagram is kept per article, so it
  // is not parsed twice.
  const pinout = pinoutOf(product);
  const choice = choiceJson(product);
  // The row must come first: attributes, variations and images below replace its shorter versions.
  // Here every model is listed, with price and stock, and the choice joins the attributes.
  return {
    ...listingRow(catalog, product),
    short_description: summarize(product),
    description: describe(catalog, product),
    attributes: [...product.article.specs.map(specJson), ...(choice ? [choice] : [])],
    ...(isVariable(product) && {
      variations: product.models.map((model) => ({
        id: model.id,
        sku: model.sku,
        name: model.name,
        price: String(model.price ?? ''),
        ...stockJson(model.stock > 0, false, model.stock),
        attributes: { [`attribute_${choiceSlug(product)}`]: optionSlug(model) },
      })),
      models_endpoint: `/app-api/products/${product.id}/models`,
    }),
    resources: productFiles(product).map(({ title, url }) => ({ title, url })),
    images: photosOf(source).map((photo) => photoJson(photo, product.name)),
    content_presentation_resolved: true,
    description_source_product_id: product.id,
    short_description_source_product_id: product.id,
    price_date: persianDate(now),
    content_quality: contentQuality(product, undefined, now),
    pinout_applicability: pinout ? 'available' : 'not_applicable',
    ...(pinout && { pinout }),
  };
}

/** A model as the models of its family are listed. */
export function modelRow(product: ShopProduct, model: ShopModel): JsonObject {
  const photos = photosOf(product, model);
  // With a price of 90 and a regular price of 120 this gives price "90", regular_price "120" and
  // sale_price "90". Without a regular price, regular_price repeats "90" and sale_price is empty.
  // A model is never on back order here, so no stock means 'outofstock'.
  return {
    id: model.id,
    parent_id: product.id,
    type: 'variation',
    name: model.name,
    ...conditionJson(model.model.condition, model.name),
    sku: model.sku,
    part_number: product.article.part,
    permalink: `https://${buildSettings.storeHost}/product/${product.slug}/`,
    ...stockJson(model.stock > 0, false, model.stock),
    prices: {
      ...currencyJson(product.currency),
      price: String(model.price ?? ''),
      regular_price: String(model.regularPrice ?? model.price ?? ''),
      sale_price: model.regularPrice === undefined ? '' : String(model.price ?? ''),
      price_range: null,
    },
    variation_attributes: { [`attribute_${choiceSlug(product)}`]: optionSlug(model) },
    attributes: [
      {
        name: product.article.choice ?? 'مدل',
        slug: choiceSlug(product),
        terms: [{ name: model.model.option }],
      },
    ],
    images: photos.map((photo) => cardPhotoJson(photo)),
  };
}

/** A model on its own page: what it lacks comes from its family. */
export function modelDetail(
  catalog: Catalog,
  product: ShopProduct,
  model: ShopModel,
  now: number,
): JsonObject {
  const own = photosOf(product, model);
  // The list of models shows a model's own photos only; its page falls back to those of the family
  // or of the family's photo owner.
  const photos = own.length > 0 ? own : photosOf(photoSource(catalog, product));
  const pinout = pinoutOf(product, model.id);
  // The flags describe the family, so has_images and has_models have to follow them to be
  // overridden for the model: borrowed photos count, and a model has no models of its own.
  return {
    ...modelRow(product, model),
    short_description: summarize(product),
    description: describe(catalog, product),
    ...featureFlags(product),
    has_images: photos.length > 0,
    has_models: false,
    category_ids: [product.category.id],
    categories_complete: true,
    resources: productFiles(product).map(({ title, url }) => ({ title, url })),
    images: photos.map((photo) => photoJson(photo, model.name)),
    content_presentation_resolved: true,
    description_source_product_id: product.id,
    short_description_source_product_id: product.id,
    content_quality: contentQuality(product, model, now),
    pinout_applicability: pinout ? 'available' : 'not_applicable',
    ...(pinout && { pinout }),
  };
}

function photoSource(catalog: Catalog, product: ShopProduct): ShopProduct {
  // An owner that the catalog doesn't hold leaves the product with its own photos.
  return catalog.products.get(product.photoOwner) ?? product;
}

function featureFlags(product: ShopProduct): JsonObject {
  return {
    has_images: product.photoCount > 0,
    has_pinout: pinoutOf(product) !== undefined,
    has_description: hasDescription(product),
    has_models: isVariable(product),
  };
}

function photoStatus(product: ShopProduct): JsonObject {
  // A product with photos gets no photo_status at all.
  if (product.photoCount > 0) return {};
  return { photo_status: product.photoTrouble === 'unavailable' ? 'temporarily_unavailable' : 'none' };
}

function stockJson(available: boolean, backOrder: boolean, pieces: number | undefined): JsonObject {
  // Stock on hand goes before back order, which matters only when nothing is available. Zero
  // pieces are still written, as only undefined leaves the quantity out.
  return {
    is_in_stock: available,
    stock_status: available ? 'instock' : backOrder ? 'onbackorder' : 'outofstock',
    ...(pieces !== undefined && { stock_quantity: pieces }),
  };
}

function conditionJson(key: string | undefined, name: string): JsonObject {
  const words = conditionNames[key ?? ''];
  // Needs both a key and known words, otherwise display_name is missing too.
  return key && words ? { display_name: name, zelvora_condition: { key, fa: words[0], en: words[1] } } : {};
}

function currencyJson(currency: Currency): JsonObject {
  // Two decimals for USD and none for any other currency. The amounts beside it are not scaled
  // here.
  return { currency_code: currency, currency_minor_unit: currency === 'USD' ? 2 : 0 };
}

function pricesJson(product: ShopProduct): JsonObject {
  const span = priceSpan(product);
  const regular = product.regularPrice;
  // Models from 100 to 150 without a regular price give price and regular_price "100", an empty
  // sale_price and a range of 100 to 150. If all cost the same, the range is null; without a span
  // every amount is empty.
  return {
    ...currencyJson(product.currency),
    price: span ? String(span.low) : '',
    regular_price: span ? String(regular ?? span.low) : '',
    sale_price: span && regular !== undefined ? String(span.low) : '',
    price_range:
      span && isVariable(product) && span.low < span.high
        ? { min_amount: String(span.low), max_amount: String(span.high) }
        : null,
  };
}

function specJson([name, value]: readonly [string, string]): JsonValue {
  return { name, terms: [{ name: value }] };
}

/**
 * The attribute and the key inside each variation both use this slug and must agree, so every
 * caller takes it from here. Unlisted choices share 'pa_model'.
 */
function choiceSlug(product: ShopProduct): string {
  return choiceSlugs[product.article.choice ?? ''] ?? 'pa_model';
}

/**
 * Built from the place of the model, counted from 1, so place 0 is "option-1". Changing the places
 * changes the slugs.
 */
function optionSlug(model: ShopModel): string {
  return `option-${model.place + 1}`;
}

function choiceJson(product: ShopProduct): JsonObject | undefined {
  if (!isVariable(product)) return undefined;
  // The terms use the same optionSlug as the variations, which is how a chosen term leads to its
  // model.
  return {
    name: product.article.choice ?? 'مدل',
    slug: choiceSlug(product),
    variation: true,
    terms: product.models.map((model) => ({ name: model.model.option, slug: optionSlug(model) })),
  };
}
