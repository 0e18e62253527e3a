/*
 * Runs the merge routes against a sample shop with a fake clock. Each test starts signed in as the
 * account that will be merged away, its session holding a Google and a phone proof. The helpers
 * fetch a plan, send the merge under a chosen operation id and ask for its outcome with any
 * bearer.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { FakeClock } from '../../app/base/fake-clock.testing.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask } from '../test-client.testing.ts';

const nima = 104;
const sara = 101;
let clock: FakeClock;
let shop: SampleShop;
let token: string;

beforeEach(async () => {
  clock = new FakeClock();
  shop = await startSampleShop({ products: 5, clock });
  const session = shop.shop.accounts.signIn(nima, 'phone');
  token = String(session.access_token);
  // Both proofs belong to the session, not to the account, so they must be added after signing in.
  shop.shop.proofs.add(String(session.session_id), 'google', 'nima@mail.example');
  shop.shop.proofs.add(String(session.session_id), 'phone', '+989120000001');
});
afterEach(() => shop.close());

const as = (bearer: string) => ({ headers: { authorization: `Bearer ${bearer}` } });
const outcome = (id: string, bearer = token) => ask(shop, `/api/account/merge/operations/${id}`, as(bearer));

async function send(id: string): Promise<{ status: number; json: JsonObject }> {
  // Plan and revision are fetched anew for every send, so a refusal in the first test can't come
  // from an outdated plan.
  const { plan_id, revision } = (await ask(shop, '/api/account/merge/plan', as(token))).json;
  const body = { operation_id: id, plan_id: plan_id ?? '', revision: revision ?? '', consent: true };
  return ask(shop, '/api/account/merge', { ...as(token), body });
}

test('an operation whose outcome is asked for before it has come never happens, however late it comes', async () => {
  const id = randomUUID();
  const refusal = { operation_id: id, operation_status: 'rejected' };
  // Asking settles the id as rejected even for an unknown bearer, and the later send must meet the
  // same refusal.
  expect(await outcome(id, 'nobody')).toMatchObject({ status: 409, json: refusal });
  expect(await send(id)).toMatchObject({ status: 409, json: refusal });
  expect(shop.shop.accounts.byGoogle('nima@mail.example')).toBe(nima);
});

test('a merge happens once, and its outcome is told to both accounts alone', async () => {
  const { accounts, addressBooks, orders } = shop.shop;
  const before = orders.page(sara, 1).items.length;
  const id = randomUUID();
  const first = await send(id);
  expect(first.json).toMatchObject({
    status: 'merged',
    merge: { source_user_id: nima, target_user_id: sara },
    profile: { id: sara, identity: { google_linked: true, phone_verified: true } },
  });
  // The old token still gets the complete first answer, for a client that lost the reply and needs
  // the new session.
  expect((await outcome(id)).json).toEqual(first.json);
  expect(accounts.sessions({ accountId: sara, sessionId: '' })).toHaveLength(1);
  expect(orders.page(sara, 1).items.length).toBeGreaterThanOrEqual(before);
  expect(addressBooks.document(nima)).toMatchObject({ items: [] });

  // Elsewhere the old token is worthless at once; it opens the outcome of this merge and not the
  // profile.
  expect((await ask(shop, '/api/account/profile', as(token))).status).toBe(401);
  expect((await outcome(id, 'nobody')).status).toBe(401);
  const { access_token: next } = first.json;
  const read = (await outcome(id, String(next))).json;
  expect(read).toMatchObject({ status: 'merged', profile: { id: sara } });
  // The new session learns the outcome without being handed its token again.
  expect(read).not.toHaveProperty('access_token');
  // After 900,000 ms, a quarter of an hour, the old token no longer opens the outcome either.
  await clock.advance(900_000);
  expect((await outcome(id)).status).toBe(401);
});
