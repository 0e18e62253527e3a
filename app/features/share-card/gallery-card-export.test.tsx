/*
 * Renders real cards in a browser canvas and checks them by their pixels, by reading the QR code
 * back, and by what reaches the platform. `openExport` builds the exporter on fakes: a drawn
 * photo, a recorded channel, a test device and a clock moved by hand. `pixelsOf` decodes the PNG
 * again, so that the tests can ask for single colors or whether a region has anything in it. Every
 * lent photo is recorded, which lets the tests check that it was released.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { DecodedPicture } from '../../data/images/decoded-picture.ts';
import { openPicture } from '../../data/images/open-picture.ts';
import { GalleryPhotoTarget } from '../../domain/gallery-photo-target.ts';
import { Product } from '../../domain/product.ts';
import { ProductImage } from '../../domain/product-image.ts';
import type { HostValue } from '../../platform/platform.ts';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { readQr } from '../qr-codes/read-qr.testing.ts';
import { GalleryCardExport } from './gallery-card-export.ts';
import '../../design/theme/theme.css';

const photoJson: JsonObject = {
  src: `https://${buildSettings.storeHost}/wp-content/uploads/2026/12/relay.jpg`,
  viewer_photo_key: 'upload/2026/12/relay.jpg',
};
/**
 * The spaces around the SKU are deliberate: the QR link is expected to end in `/p/00412`, trimmed
 * but with its leading zeros.
 */
const relay: JsonObject = {
  id: 812,
  name: 'ماژول رله SRD-05VDC با اپتوکوپلر',
  sku: ' 00412 ',
  is_in_stock: true,
  prices: { price: '125000', currency_code: 'IRT', currency_minor_unit: 0 },
  price_date: '۱۴۰۵/۱۰/۰۹',
};

function targetOf(productId: number): GalleryPhotoTarget {
  const target = GalleryPhotoTarget.resolve(new ProductImage(photoJson), productId);
  if (!target) throw new Error('The photo has no target');
  return target;
}

/** Cards of a red photo, twice as wide as high; `wait` holds the photo back. */
async function openExport({ wait = Promise.resolve(), opened = false } = {}) {
  // The file must be encoded before `transferToImageBitmap` is called, because the transfer leaves
  // the canvas blank. `opened` chooses which of the two kinds of source `render` has to unwrap.
  const canvas = new OffscreenCanvas(800, 400);
  const brush = canvas.getContext('2d');
  if (brush) brush.fillStyle = '#ff0000';
  brush?.fillRect(0, 0, 800, 400);
  const file = await (await canvas.convertToBlob()).arrayBuffer();
  const photo = DecodedPicture.of(
    opened ? await openPicture(new Uint8Array(file)) : canvas.transferToImageBitmap(),
  );
  const lent: DecodedPicture[] = [];
  const load = async () => {
    await wait;
    // Each load lends a clone, so a release by the exporter is seen on that clone and leaves the
    // original usable for the next load.
    lent.push(photo.clone());
    return lent.at(-1) as DecodedPicture;
  };
  const calls: HostValue[][] = [];
  const device = new TestDevice();
  const clock = new FakeClock();
  const cards = new GalleryCardExport({
    images: {
      publicImageProvider: (url) => ({ url, load, available: () => undefined, evict: () => undefined }),
    },
    channels: {
      invoke: async (...[channel, method, argument = null]) => {
        calls.push([channel, method, argument]);
        return 'Pictures';
      },
    },
    device,
    clock,
  });
  return { cards, lent, calls, device, clock };
}

/** The card's pixels, by their place. */
async function pixelsOf(png: Uint8Array) {
  const image = await createImageBitmap(new Blob([png as Uint8Array<ArrayBuffer>]));
  const brush = new OffscreenCanvas(image.width, image.height).getContext('2d');
  if (!brush) throw new Error('No canvas');
  brush.drawImage(image, 0, 0);
  // Gives red, green, blue and alpha as one string, so a fully transparent pixel reads `0 0 0 0`.
  const pixel = (x: number, y: number) => [...brush.getImageData(x, y, 1, 1).data].join(' ');
  /** Something is written or drawn there. */
  const isMarked = ([left, top, right, bottom]: readonly [number, number, number, number]) => {
    const { data } = brush.getImageData(left, top, right - left, bottom - top);
    // Compares each byte with the same channel of the region's first pixel. A region of one flat
    // color is therefore unmarked, whatever that color is, and the checks work in both themes.
    return data.some((value, at) => value !== data[at % 4]);
  };
  return { image, pixel, isMarked };
}

/**
 * These regions are left, top, right and bottom in card pixels, and must move with the layout in
 * `CardPainter`. The price region ends at 1030 so that the address, centered at 1050.5, does not
 * count as a mark.
 */
const price = [540, 965, 990, 1030] as const;
const date = [550, 1072, 990, 1110] as const;
const code = [60, 30, 370, 86] as const;
const stock = [850, 915, 970, 948] as const;
const condition = [700, 910, 804, 950] as const;

test('a card has its size, round corners, the whole photo, and a code that a scanner reads', async () => {
  for (const brightness of ['light', 'dark'] as const) {
    // Photos that are not too large are drawn from the file as it came.
    const { cards, lent } = await openExport({ opened: brightness === 'dark' });
    const png = await cards.render(new Product(relay), targetOf(812), brightness);
    const { image, pixel, isMarked } = await pixelsOf(png);
    expect([image.width, image.height]).toEqual([1080, 1200]);
    // The first point lies in the margin of 18 pixels; the other two are inside the card's
    // rectangle but cut off by its round corners.
    for (const [x, y] of [[10, 600] as const, [20, 20] as const, [1060, 1180] as const])
      expect(pixel(x, y)).toBe('0 0 0 0');
    const white = '255 255 255 255';
    // The photo of 800 × 400 is scaled by 862 / 800 to 862 × 431 and stands from y 205.5 to 636.5.
    // These four points are just outside it on each side, where the white well shows.
    expect([pixel(540, 140), pixel(105, 421), pixel(975, 421), pixel(540, 702)]).toEqual(
      Array.from({ length: 4 }, () => white),
    );
    // Both points are just inside the photo's left and right edges, which proves that it was not
    // cropped. The faint watermark may shift the red, so only the leading digit is compared.
    expect(
      [pixel(112, 421), pixel(968, 421)].every((color) => color.startsWith('2') && color !== white),
    ).toBe(true);
    expect([code, price, date, stock, condition].map((place) => isMarked(place))).toEqual([
      ...[true, true, true, true, false],
    ]);
    expect(await readQr(new Blob([png as Uint8Array<ArrayBuffer>]))).toEqual([
      `https://${buildSettings.qrHost}/p/00412`,
    ]);
    expect(lent.map(({ released }) => released)).toEqual([true]);
  }
});

test('what is not known of a product leaves no trace on its card', async () => {
  const { cards } = await openExport();
  const marks = async (change: JsonObject) => {
    const png = await cards.render(new Product({ ...relay, ...change }), targetOf(812), 'light');
    const { isMarked } = await pixelsOf(png);
    return [code, price, date, stock, condition].map((place) => isMarked(place));
  };
  const original = { key: 'original', fa: 'اصل', en: 'Original' };
  // Being out of stock removes the price and, with it, the date, while the stock badge remains. A
  // blank SKU removes the whole code box.
  expect(await marks({ sku: ' ', is_in_stock: false, zvelora_condition: original })).toEqual([
    ...[false, false, false, true, false],
  ]);
  // With both stock fields null the state is unknown, so there is no badge, not even one for out
  // of stock.
  expect(await marks({ is_in_stock: null, stock_status: null, zelvora_condition: original })).toEqual([
    ...[true, false, false, false, true],
  ]);
});

test('a photo of another product, or one that does not come, makes no card', async () => {
  let come: () => void = () => undefined;
  const { cards, lent, clock } = await openExport({ wait: new Promise((resolve) => (come = resolve)) });
  const product = new Product(relay);
  // This call and the next fail before any photo is requested, so neither adds to `lent`.
  await expect(cards.render(product, targetOf(813), 'light')).rejects.toThrow('no matching public product');
  await expect(cards.render(new Product({ id: 812, name: '-' }), targetOf(812), 'light')).rejects.toThrow();
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it happens.
  const card = expect(cards.render(product, targetOf(812), 'light')).rejects.toMatchObject({
    name: 'TimeoutError',
  });
  await clock.advance(30_000);
  await card;
  // The photo arrives after the card has given up. Its release follows in a later step, hence the
  // polling.
  come();
  await expect.poll(() => lent.map(({ released }) => released)).toEqual([true]);
});

test('a card is saved by the phone or handed to the share sheet, each under a name of its own', async () => {
  const { cards, calls, device } = await openExport();
  const bytes = new Uint8Array([1]);
  // Two names asked for in immediate succession must differ even if the clock has not moved
  // between them.
  const names = [GalleryCardExport.filename(812), GalleryCardExport.filename(812)];
  expect(names[0]).toMatch(/^zelvora-812-1[0-9]{15}\.png$/);
  expect(names[1]).not.toBe(names[0]);
  expect(await cards.save(bytes, 'a.png')).toBe('Pictures');
  expect(calls).toEqual([['zelvora/platform', 'saveGalleryCard', { name: 'a.png', bytes }]]);
  await cards.share(bytes, 'a.png', 'رله');
  expect(device.shared).toEqual([{ subject: 'رله', file: { name: 'a.png', mimeType: 'image/png', bytes } }]);
});
