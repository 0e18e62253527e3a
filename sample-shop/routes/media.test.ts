/*
 * Tries the picture routes on a running sample shop: sizes and conditional requests, photos in
 * trouble, and addresses after a photo has changed. Each test gets a shop of its own, because
 * requests for slow photos are counted and one test changes the catalog.
 */
import sharp from 'sharp';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { photoAddress, photosOf } from '../catalog/photos.ts';
import type { SpecialCaseName } from '../catalog/special-cases.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask } from '../test-client.testing.ts';

let shop: SampleShop;
beforeEach(async () => {
  shop = await startSampleShop({ products: 350 });
});
afterEach(() => shop.close());

/**
 * Reads the catalog at the moment of the call, so the same name can give another address after a
 * change. A missing product and one without photos both end in the error.
 */
function address(name: SpecialCaseName): string {
  const product = shop.shop.catalog.product(shop.examples[name]);
  const [photo] = product ? photosOf(product) : [];
  if (!photo) throw new Error(`${name} has no photo`);
  return photoAddress(photo, 150);
}

it('gives a photo in the asked width, from the middle too, and not twice', async () => {
  for (const name of ['ordinary', 'photoByCode'] as const) {
    const photo = await ask(shop, address(name));
    expect(await sharp(photo.body).metadata()).toMatchObject({ format: 'webp', width: 150, height: 150 });
    expect(photo.headers).toMatchObject({
      'x-zelvora-media-state': 'ready',
      'x-zelvora-media-bytes': String(photo.body.length),
    });
    const tag = String(photo.headers.etag);
    expect((await ask(shop, address(name), { headers: { 'if-none-match': tag } })).status).toBe(304);
    // With the current tag in if-range the range holds, and the bytes from 100 on come as 206. The
    // outdated tag below voids it, so the whole picture comes with 200.
    const rest = await ask(shop, address(name), { headers: { range: 'bytes=100-', 'if-range': tag } });
    expect(rest.status).toBe(206);
    expect(rest.body.equals(photo.body.subarray(100))).toBe(true);
    const other = await ask(shop, address(name), { headers: { range: 'bytes=100-', 'if-range': '"old"' } });
    expect(other.status).toBe(200);
  }
});

it('shows every state of a picture: slow, lost, out of order', async () => {
  const slow = address('slowPhoto');
  const first = await ask(shop, slow);
  expect([first.status, first.headers['x-zelvora-media-event']]).toEqual([202, 'preview.generating']);
  // The awaits in the array run one after the other, making these the second and third request:
  // the second still waits, the third gets the picture.
  expect([(await ask(shop, slow)).status, (await ask(shop, slow)).status]).toEqual([202, 200]);
  expect((await ask(shop, address('lostPhoto'))).status).toBe(404);
  expect(await ask(shop, address('failingPhoto'))).toMatchObject({
    status: 503,
    reason: 'Picture store is being repaired',
  });
});

it('keeps no address of a photo that was taken anew', async () => {
  // Kept from before the change, as address() would afterwards give the new one.
  const old = address('ordinary');
  shop.shop.catalog.change(shop.examples.ordinary, { photoRevision: 2 });
  expect((await ask(shop, old)).status).toBe(404);
  expect((await ask(shop, address('ordinary'))).status).toBe(200);
});
