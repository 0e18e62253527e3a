/*
 * Tests photo requests over HTTP against a shop started anew for each test. The nonce helper
 * fetches a token and the request helper spends it; its defaults form an acceptable request, so a
 * test overrides only the part it wants refused.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask, type Reply } from '../test-client.testing.ts';

const path = '/wp-admin/admin-ajax.php';
const origin = `https://${buildSettings.storeHost}`;
let shop: SampleShop;
beforeEach(async () => {
  shop = await startSampleShop({ products: 350 });
});
afterEach(() => shop.close());

async function nonce(): Promise<string> {
  const { json } = await ask(shop, `${path}?action=zelvora_media_session`);
  return String((json.data as JsonObject).photoRequestNonce);
}

function request(token: string, product = shop.examples.noPhoto, from = origin): Promise<Reply> {
  const body = new URLSearchParams({
    action: 'zelvora_request_product_photo',
    product_id: String(product),
    nonce: token,
  });
  return ask(shop, path, { body: body.toString(), headers: { origin: from } });
}

// Sending the token again fails, but a new token for the same product returns the first
// request_id, since that visitor's request is already stored.
it('takes a token once, and a visitor’s repeated request for the first one', async () => {
  const token = await nonce();
  const first = await request(token);
  expect(first.json).toMatchObject({ success: true, data: { product_id: shop.examples.noPhoto } });
  expect(await request(token)).toMatchObject({
    status: 403,
    json: { success: false, data: { code: 'photo_request_forbidden' } },
  });
  expect((await request(await nonce())).json).toEqual(first.json);
});

it('refuses foreign pages, products with a photo, and what a switch says', async () => {
  expect((await request(await nonce(), shop.examples.noPhoto, 'https://elsewhere.example')).status).toBe(403);
  const refused = await request(await nonce(), shop.examples.ordinary);
  expect(refused.json).toEqual({ success: false, data: { code: 'photo_request_state_changed' } });
  // The switch brings about the limit answer without twenty requests being made first.
  shop.shop.switches.set('photo_request_limit', 1);
  const other = shop.shop.catalog.list.find(
    ({ id, photoCount }) => photoCount === 0 && id !== shop.examples.noPhoto,
  );
  // If the search found nothing, the undefined id would select the default product, which is not
  // recorded yet either, because its only request here was refused for its origin.
  expect((await request(await nonce(), other?.id)).json).toEqual({
    success: false,
    data: { code: 'photo_request_limit' },
  });
});
