/*
 * Runs signals about missing content against a real sample shop that is started anew for each
 * test. The helper first fetches a proof and the current quality revision and then sends the
 * signal, so a test states only what differs from a valid request. The tests cover repeats,
 * conflicts, counting and the refusals that are final.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { objectMap } from '../../app/base/json.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask, type Reply } from '../test-client.testing.ts';

let shop: SampleShop;
beforeEach(async () => {
  shop = await startSampleShop({ products: 350 });
});
afterEach(() => shop.close());

const session = { 'x-zelvora-content-session': randomUUID() };

/** Asks for the content of a product as a client does: with a fresh right to do so. */
async function request(product: number, change: Record<string, string> = {}): Promise<Reply> {
  // Two calls in a fixed order: the signal needs the token and the revision that the first answer
  // carries. The creation time is taken from the shop's `server_time`, so the intent is fresh by
  // the shop's own clock. `change` is spread last and therefore replaces any default.
  const path = `/app-api/products/${product}`;
  const { json } = await ask(shop, `${path}/content-quality`, { headers: session });
  const { token, server_time: now } = objectMap(json.proof);
  const body = {
    intent_id: randomUUID(),
    intent_created_at: String(now),
    kind: 'request',
    quality_revision: String(objectMap(json.content_quality).revision),
    platform: 'flutter_android',
    outcome: 'content_gap',
    ...change,
  };
  const headers = { ...session, 'x-zelvora-content-proof': String(token) };
  return ask(shop, `${path}/content-signals`, { headers, body });
}

it('takes a request once, says the same whenever it comes again, and counts a visitor once a day', async () => {
  const { noPinout } = shop.examples;
  const signal = { intent_id: randomUUID(), intent_created_at: new Date().toISOString() };
  const first = await request(noPinout, signal);
  expect(first).toMatchObject({ status: 201, json: { disposition: 'admitted', unique_request_count: 1 } });
  // The same id and the same payload: the stored answer comes back unchanged, but with 200 instead
  // of 201.
  const again = await request(noPinout, signal);
  expect([again.status, again.json]).toEqual([200, first.json]);
  // `client_version` is part of the payload hash, so the known id now stands for different
  // content.
  expect(await request(noPinout, { ...signal, client_version: '2' })).toMatchObject({
    status: 409,
    json: { code: 'content_intent_conflict' },
  });
  // A new intent id, so this is no repeat; it comes from the same address, and the count stays at
  // 1.
  expect((await request(noPinout)).json).toMatchObject({
    disposition: 'deduplicated',
    unique_request_count: 1,
  });
  const { json: page } = await ask(shop, `/app-api/products/${noPinout}`);
  expect(page.content_feedback).toEqual({ unique_request_count: 1 });
});

it('refuses for good what is there, has changed or is too old', async () => {
  const { ordinary, noPhoto } = shop.examples;
  const refused = async (reply: Promise<Reply>) => {
    const { status, json } = await reply;
    // The number of fields guards the shape of a refusal: six common ones and seven that
    // `refusalFor` adds make 13.
    return [status, json.code, json.terminal, Object.keys(json).length];
  };
  expect(await refused(request(ordinary))).toEqual([409, 'content_gap_resolved', true, 13]);
  // Has the form of a digest and so passes the check of the body, but differs from the current
  // revision.
  const changed = request(noPhoto, { quality_revision: 'a'.repeat(64) });
  expect(await refused(changed)).toEqual([409, 'content_quality_changed', true, 13]);
  const old = request(noPhoto, { intent_created_at: '2020-01-01T00:00:00Z' });
  expect(await refused(old)).toEqual([410, 'content_intent_expired', true, 13]);
});
