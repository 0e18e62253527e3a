/*
 * Plays the shop's side of a photo request and checks both what is sent and what is remembered. A
 * request takes two calls: a GET that fetches a nonce, then a POST that carries it and brings back
 * a receipt, whose id is stored under the shop's host and the product. The failure cases change
 * one answer of this exchange and expect a code, with nothing stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { Uri } from '../base/uri.ts';
import { BoundedHttp } from './bounded-http.ts';
import { PhotoCaptureRequest } from './photo-capture-request.ts';
import { type ScriptedAnswer, ScriptedShop } from './scripted-shop.testing.ts';
import { shopOrigin } from './shop-address.ts';

const id = '0123abcd-0123-0123-0123-0123456789ab';
const taken = (data: object) => ({ body: { success: true, data } });
const session = taken({ photoRequestNonce: 'nonce-1' });

let phone: TestPlatform;
let shop: ScriptedShop;
let requests: PhotoCaptureRequest;
let answers: { GET: ScriptedAnswer; POST: ScriptedAnswer };
beforeEach(() => {
  phone = createTestPlatform();
  answers = { GET: session, POST: taken({ request_id: id, product_id: 5 }) };
  // Looks the answer up when a call comes in, so a test can swap `answers.GET` or `answers.POST`
  // after the shop is built.
  shop = new ScriptedShop().on('/wp-admin/admin-ajax.php', ({ method }) => answers[method as 'GET' | 'POST']);
  requests = new PhotoCaptureRequest(new BoundedHttp(shop), phone.platform.preferences, shopOrigin);
});
afterEach(() => phone.dispose());

test('a request is made once, whoever asks and however often', async () => {
  const heard = vi.fn();
  requests.addListener(heard);
  const first = requests.request(5);
  // The same promise, since the first request is still pending. The third call below finds the
  // stored receipt instead, and neither sends anything.
  expect(requests.request(5)).toBe(first);
  await first;
  await requests.request(5);
  expect(shop.requests.map(({ method, query, body }) => [method, query, body])).toEqual([
    ['GET', { action: 'zelvora_media_session' }, ''],
    ['POST', {}, 'action=zelvora_request_product_photo&product_id=5&nonce=nonce-1'],
  ]);
  expect(shop.requests[1]?.headers.Origin).toBe('https://zelvora.example');
  expect(heard).toHaveBeenCalledTimes(1);
  expect(requests.alreadyRequested(5)).toBe(true);
  expect(phone.platform.preferences.getString('photo.capture.zelvora.example.5')).toBe(id);
});

// 'short' has five characters where a nonce needs 6 to 48, and the upper-case id fails because the
// receipt pattern takes lower-case hex digits alone.
test.each<[string, Partial<typeof answers>, code: string]>([
  ['a short token', { GET: taken({ photoRequestNonce: 'short' }) }, 'photo_request_forbidden'],
  ['a token with a dot', { GET: taken({ photoRequestNonce: 'abc.defg' }) }, 'photo_request_forbidden'],
  ['no object', { GET: { body: [] } }, 'photo_request_unavailable'],
  [
    'a refusal with a reason',
    { POST: { status: 403, body: { data: { code: 'photo_request_limit' } } } },
    'photo_request_limit',
  ],
  ['a refusal without one', { POST: { body: { success: false } } }, 'photo_request_unavailable'],
  ['an id as text', { POST: taken({ request_id: id, product_id: '5' }) }, 'photo_request_unavailable'],
  [
    'an upper-case receipt',
    { POST: taken({ request_id: id.toUpperCase(), product_id: 5 }) },
    'photo_request_unavailable',
  ],
])('%s fails, and the next request begins anew', async (_, change, code) => {
  Object.assign(answers, change);
  await expect(requests.request(5)).rejects.toMatchObject({ code });
  expect(requests.alreadyRequested(5)).toBe(false);
  Object.assign(answers, { GET: session, POST: taken({ request_id: id, product_id: 5 }) });
  // Works because a failed request leaves the pending map when it ends; otherwise this call would
  // be handed the old rejection.
  await requests.request(5);
});

test('nothing is sent for no product or to an unsafe address', async () => {
  const http = new BoundedHttp(shop);
  const unsafe = new PhotoCaptureRequest(http, phone.platform.preferences, Uri.parse('http://a') as Uri);
  await expect(requests.request(0)).rejects.toMatchObject({ code: 'photo_owner_unavailable' });
  await expect(unsafe.request(5)).rejects.toMatchObject({ code: 'photo_owner_unavailable' });
  // The address and product are checked before the GET for a nonce, so even that call is absent.
  expect(shop.requests).toEqual([]);
});
