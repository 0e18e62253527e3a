/*
 * Takes phones through registration, from the one-time code to a session, against a running sample
 * shop. A fresh shop with one product is started before each test and kept in a shared variable,
 * which the helpers read at call time, so a test may replace the shop midway. The verify helper
 * returns either an offer with a registration token or a session, and the tests post that token to
 * the register endpoint and compare the answers.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { JsonObject } from '../../app/base/json.ts';
import { requestUuid } from '../../app/base/uuid.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask } from '../test-client.testing.ts';

let shop: SampleShop;
beforeEach(async () => {
  shop = await startSampleShop({ products: 1 });
});
afterEach(() => shop.close());

/**
 * The HTTP status is merged with the body, so that one match can check both.
 */
async function post(path: string, body: JsonObject): Promise<JsonObject> {
  const { status, json } = await ask(shop, `/app-api/auth/${path}`, { body });
  return { status, ...json };
}

/** What the shop says to a phone whose code was right. */
async function verify(phone: string): Promise<JsonObject> {
  // A new request_id makes each call a request of its own and not a repeat of the last one.
  const { challenge_id } = await post('otp/request', { phone, request_id: requestUuid() });
  return post('otp/verify', {
    challenge_id: challenge_id ?? null,
    code: shop.shop.textMessages.last.get(phone)?.code ?? '',
  });
}

test('a new phone opens one account, however often it asks', async () => {
  const phone = '+989121112233';
  const grant = await verify(phone);
  expect(grant).toMatchObject({ registered: false, identity_policy: { credential_policy: 'otp_only' } });
  const identity = { username: 'zelvora', display_name: 'مریم نو', passwordless_consent: true };
  const request = { registration_token: grant.registration_token ?? '', request_id: requestUuid() };
  // The username "zelvora" would be refused too, but the terms are checked first.
  expect(await post('register', { ...request, identity })).toMatchObject({ code: 'terms_required' });
  const complete = { ...request, terms_accepted: true, identity };
  // With the terms accepted, the same username now reaches the check of names. A refusal does not
  // use the token up, so the next attempt may send it again.
  expect(await post('register', complete)).toMatchObject({ code: 'supplied_identity_invalid' });
  const good = { ...complete, identity: { ...identity, username: 'new' } };
  const session = await post('register', good);
  // The checkout asks for both names, and takes them from here.
  const names = { display_name: 'مریم نو', first_name: 'مریم', last_name: 'نو' };
  expect(session).toMatchObject({ registered: true, profile: names });
  // The same token, request_id and body count as a repeat and get the equal session back.
  expect(await post('register', good)).toEqual(session);
  // One more member changes the serialized body, so this is no repeat, although the request_id is
  // the same.
  expect(await post('register', { ...good, device_name: 'x' })).toMatchObject({ status: 409 });
  // The phone has an account by now, so the code leads straight to a session without an offer.
  expect(await verify(phone)).toMatchObject({ registered: true, profile: session.profile });
});

test('a phone that is asked for no name needs none', async () => {
  const grant = await verify('+989191112233');
  expect(grant).not.toHaveProperty('identity_policy');
  const request = { registration_token: grant.registration_token ?? '', request_id: requestUuid() };
  expect(await post('register', { ...request, terms_accepted: true })).toMatchObject({ registered: true });
});

test('what was begun before the shop closed goes on when it is open again, on one device', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-shop-'));
  // The old shop must be closed before another opens the same folder. Assigning the shared
  // variable lets the helpers and the final close reach the newest shop.
  const reopen = async () => {
    await shop.close();
    shop = await startSampleShop({ products: 1, folder });
  };
  await reopen();
  const grant = await verify('+989191112233');
  const request = { registration_token: grant.registration_token ?? '', request_id: requestUuid() };
  await reopen();
  // This answer is dropped as if it had been lost; the repeat below has to bring the session.
  await post('register', { ...request, terms_accepted: true });
  await reopen();
  const { access_token: token } = await post('register', { ...request, terms_accepted: true });
  const { json } = await ask(shop, '/app-api/auth/sessions', {
    headers: { authorization: `Bearer ${String(token)}` },
  });
  // The match also compares the length of the list, so the repeat must not have left a second
  // session.
  expect(json.items).toMatchObject([{ current: true }]);
  rmSync(folder, { recursive: true, force: true });
});
