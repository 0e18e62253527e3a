/*
 * Offers the content of the home page: a hero, banners and product stories in one carousel, preset
 * collections, featured products and categories. It is all put together inside the callback given
 * to shop.offer, from the catalog, the listing and the clock. Banners and stories name their
 * products by part number, and an entry whose product is not found is left out instead of failing
 * the page. The banner list is exported because the media routes draw the pictures from it.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import { instantText } from '../../app/base/instant.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { categoryList } from '../catalog/catalog-pages.ts';
import { summarize } from '../catalog/description.ts';
import { hexDigest, photoAddress, photoJson, photosOf } from '../catalog/photos.ts';
import { listingRow } from '../catalog/product-json.ts';
import type { ShopProduct } from '../catalog/shop-product.ts';
import type { Shop } from '../shop.ts';
import { business } from '../state/business.ts';

export interface Banner {
  readonly title: string;
  /** The part number of the product that it opens. */
  readonly part: string;
  /**
   * Ends the image address made in bannerJson. The media routes find the banner again by this
   * exact name, so it has to be unique in the list.
   */
  readonly file: string;
  /**
   * What the picture shows, handed to bannerLayers together with the colors when it is drawn;
   * neither goes into the page's JSON.
   */
  readonly looks: readonly string[];
  readonly colors: readonly [string, string];
}

export const banners: readonly Banner[] = [
  {
    title: 'خانهٔ هوشمند را با ESP32 بسازید',
    part: 'ESP32-DEVKIT-V1',
    file: 'banner-smart-home.jpg',
    looks: [
      'pcb black 52x28 rows=15 parts=can:ESP32+usb+button+button',
      'pcb blue 50x26 pins=VCC,GND,IN parts=relay+term:3',
      'oled 27x27',
    ],
    colors: ['#0d3b66', '#1f8a8c'],
  },
  {
    title: 'نخستین ربات شما، با همهٔ قطعه‌ها',
    part: 'L298N',
    file: 'banner-first-robot.jpg',
    looks: [
      'chassis',
      'pcb red 43x43 pins=ENA,IN1,IN2,IN3,IN4,ENB parts=heatsink+ecap+term:2+term:3',
      'motor yellow',
    ],
    colors: ['#7a3b12', '#e2a23b'],
  },
  {
    title: 'میز کار کامل، از هویه تا اسیلوسکوپ',
    part: 'DT-9205A',
    file: 'banner-workbench.jpg',
    looks: ['multimeter yellow', 'scope', 'iron blue'],
    colors: ['#2b2f4a', '#6a5acd'],
  },
];

/**
 * The parts that get a story, in the order of the carousel. One without a product or without a
 * photo gives no entry.
 */
const storyParts = ['ESP32-S3-N16R8', 'VL53L0X', 'TMC2209', 'AS608', 'GC9A01', 'LD2410C'];
/**
 * In milliseconds, like the clock's time that it divides in storyJson.
 */
const week = 7 * 86_400_000;

/** The home page's shelves: hero, banners, stories, collections and the shop's recommendations. */
export function homeShelves(shop: Shop): void {
  shop.offer(() => ({
    members: {
      home_hero: {
        action: 'catalog',
        title: 'از ایده تا مدار',
        subtitle: 'برد، سنسور و قطعهٔ الکترونیک، با ارسال همان روز',
        action_label: 'دیدن محصولات',
        product_id: shop.catalog.examples.sale,
      },
      carousels: [
        ...banners.flatMap((banner) => bannerJson(shop, banner)),
        ...storyParts.flatMap((part) => storyJson(shop, part)),
      ],
      collections: [
        { title: 'پیشنهاد فروشگاه', query: { orderby: 'explore', stock_status: 'instock' } },
        { title: 'تازه‌رسیده‌ها', query: { orderby: 'date', stock_status: 'instock' } },
        { title: 'پرفروش‌ها', query: { orderby: 'popularity', stock_status: 'instock' } },
      ],
      featured: recommended(shop).map((product) => listingRow(shop.catalog, product)),
      categories: categoryList(shop),
      business,
    },
  }));
}

function recommended(shop: Shop): readonly ShopProduct[] {
  const everything = {
    search: '',
    orderBy: 'explore',
    ascending: false,
    category: undefined,
    minPrice: undefined,
    maxPrice: undefined,
  };
  // Only products in stock that have pictures, and no more than the first 18 of them; fewer
  // matches make a shorter shelf.
  return shop.listing.find({ ...everything, inStock: true, features: ['has_images'] }).slice(0, 18);
}

/**
 * Gives the first product in the catalog's order with exactly this part number, or undefined.
 */
function byPart(shop: Shop, part: string): ShopProduct | undefined {
  return shop.catalog.list.find((product) => product.article.part === part);
}

function bannerJson(shop: Shop, { title, part, file }: Banner): JsonObject[] {
  const product = byPart(shop, part);
  // An empty list rather than undefined, so that flatMap in homeShelves drops the banner without
  // leaving a gap.
  if (!product) return [];
  const url = `https://${buildSettings.storeHost}/product/${product.slug}/`;
  return [{ kind: 'banner', title, image: `https://${buildSettings.mediaHost}/2024/06/${file}`, url }];
}

/** A close look at one product. Every week the same stories are published anew. */
function storyJson(shop: Shop, part: string): JsonObject[] {
  const product = byPart(shop, part);
  // A missing product counts as one without photos, so the guard below covers both. The first
  // photo becomes the story's medium, the others its frames.
  const [first, ...others] = product ? photosOf(product) : [];
  if (!product || !first) return [];
  // Rounds down to a whole number of weeks, so start, and the story_id made from it, stay the same
  // for seven days. With the clock at day 10, start is day 7 and the story expires on day 15, a
  // day after its successor's start on day 14, so the two overlap.
  const start = Math.floor(shop.clock.now() / week) * week;
  return [
    {
      kind: 'product_story',
      story_id: hexDigest('story', product.sku, start),
      product_id: product.id,
      title: product.article.name,
      caption: summarize(product),
      media_note: 'عکس از همین کالا در انبار فروشگاه',
      cta_label: 'دیدن و خرید',
      published_at: instantText(start),
      expires_at: instantText(start + week + 86_400_000),
      media: {
        ...photoJson(first, product.name),
        review_status: 'reviewed',
        publication_status: 'published',
      },
      photo_frames: others.map((photo) => photoAddress(photo, 1200)),
    },
  ];
}
