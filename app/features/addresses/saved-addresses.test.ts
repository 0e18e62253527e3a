import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import type { HttpResponse } from '../../platform/platform.ts';
import { AddressPhone, homeAddress } from './address-phone.testing.ts';
import { SavedAddress } from './saved-address.ts';
import { SavedAddressList } from './saved-address-list.ts';
import { SavedAddressRepository } from './saved-address-repository.ts';

const home: JsonObject = { ...homeAddress, location: null };
const stored: JsonObject = { ...home, id: 'a'.repeat(32), revision: 1 };

test.each<[string, JsonObject]>([
  ['a revision in letters', { revision: '3' }],
  ['an id in capitals', { id: 'A'.repeat(32) }],
  ['a short id', { id: 'a'.repeat(31) }],
  ['no post code', { postcode: null }],
  ['a point off the earth', { location: { lat: 91, lon: 0 } }],
])('an address with %s is none', (_, change) => {
  expect(() => SavedAddress.parse({ ...stored, ...change })).toThrow('Invalid saved address');
});

test('an address tells in one line where it is, and keeps what it does not know', () => {
  const address = SavedAddress.parse({ ...stored, city: '  ', address_2: 'واحد ۵', floor: 3 });
  expect(address.summary).toBe('خیابان گلستان، واحد ۵');
  expect(address.json.floor).toBe(3);
  expect(address.selection).toEqual({ id: stored.id, revision: 1 });
  expect(SavedAddress.parse({ ...stored, city: '', address_1: '' }).summary).toBe('');
});

test('a book is read as a whole or not at all', () => {
  const book = { revision: '3', items: [stored], defaults: {} };
  expect(new SavedAddressList(book)).toMatchObject({ revision: 3 });
  expect(new SavedAddressList(book).byId('b')).toBeUndefined();
  for (const change of [
    { revision: null },
    { items: [stored, 5] },
    { items: [stored, stored] },
    { defaults: null },
  ]) {
    expect(() => new SavedAddressList({ ...book, ...change })).toThrow('Invalid address list');
  }
});

describe('the book of an account', () => {
  let phone: AddressPhone;
  let repository: SavedAddressRepository;
  const open = () => new SavedAddressRepository(phone.auth, phone.secureStore);
  const loseAnswer = async (_: string, ask: () => Promise<HttpResponse>) => {
    await ask();
    throw new ConnectionError('Answer lost');
  };
  beforeEach(async () => {
    phone = await new AddressPhone().signIn();
    repository = open();
  });

  test('an address is added, changed, made the default and removed', async () => {
    const added = await repository.save(await repository.list(), undefined, home);
    const other = await repository.save(await repository.list(), undefined, { ...home, label: 'کار' });
    if (!added || !other) throw new Error('Nothing was added');
    const changed = await repository.save(await repository.list(), added, { city: 'کرج' });
    expect(changed).toMatchObject({ id: added.id, revision: 2, summary: 'کرج، خیابان گلستان' });
    await repository.setDefault(await repository.list(), added, 'billing');
    await repository.setDefault(await repository.list(), other, 'shipping');
    const { defaults, items } = await repository.list();
    expect([defaults, items.map(({ label }) => label)]).toEqual([
      { billing_id: added.id, shipping_id: other.id },
      ['خانه', 'کار'],
    ]);
    await expect(repository.remove(other)).rejects.toMatchObject({ status: 409 });
    await repository.setDefault(await repository.list(), added, 'shipping');
    expect(await repository.remove(other)).toBeUndefined();
    expect((await repository.list()).items).toHaveLength(1);
    expect(await repository.pending()).toEqual({});
  });

  test.each([
    ['reached the shop', loseAnswer],
    ['never left', async () => Promise.reject(new ConnectionError('Offline'))],
  ])('a write without an answer, which %s, is done once', async (_, onRequest) => {
    const list = await repository.list();
    phone.takeNames();
    phone.onRequest = onRequest;
    await expect(repository.save(list, undefined, home)).rejects.toBeInstanceOf(ConnectionError);
    expect(phone.takeNames()).toEqual(['POST /account/addresses']);
    phone.onRequest = (_, ask) => ask();
    await expect(repository.remove(SavedAddress.parse(stored))).rejects.toMatchObject({
      message: 'ابتدا نتیجه ذخیره قبلی را بررسی کنید.',
    });
    expect(phone.takeNames()).toEqual([]);
    // Also by the next run of the application.
    phone.restart();
    await phone.signIn();
    repository = open();
    expect(await repository.recover()).toMatchObject({ label: 'خانه' });
    expect((await repository.list()).items).toHaveLength(1);
    expect(await repository.pending()).toEqual({});
    phone.takeNames();
    expect(await repository.recover()).toBeUndefined();
    expect(phone.takeNames()).toEqual([]);
  });

  test.each([400, 413, 422, 500])(
    'a shop that answers %d to everything for a minute has the address afterwards as it was written',
    async (status) => {
      const list = await repository.list();
      phone.shop.faults.plan('/app-api/account/*', { kind: 'refuse', status }, 100);
      await expect(repository.save(list, undefined, home)).rejects.toMatchObject({ status });
      await expect(repository.recover()).rejects.toMatchObject({ status });
      phone.shop.faults.clear();
      expect((await repository.recover())?.json).toMatchObject(home);
      expect((await repository.list()).items).toHaveLength(1);
    },
  );

  test('what another device has changed is not overwritten, and the refusal frees the book', async () => {
    const list = await repository.list();
    const added = await repository.save(list, undefined, home);
    const refusal = { status: 409, message: 'ذخیره انجام نشد. فهرست نشانی‌ها را به‌روز کنید.' };
    await expect(repository.save(list, undefined, home)).rejects.toMatchObject(refusal);
    await repository.save(list, added, { city: 'کرج' });
    await expect(repository.save(list, added, { city: 'قم' })).rejects.toMatchObject(refusal);
    expect((await repository.list()).items.map(({ json }) => json.city)).toEqual(['کرج']);
  });

  test('an outcome that is still open keeps the write recorded', async () => {
    phone.shop.switches.set('addresses_outcome_open', 1);
    await expect(repository.save(await repository.list(), undefined, home)).rejects.toMatchObject({
      message: 'نتیجه ذخیره هنوز مشخص نیست.',
    });
    expect(await repository.recover()).toMatchObject({ label: 'خانه' });
  });

  test('one write runs at a time, whichever page asks', async () => {
    const list = await repository.list();
    phone.takeNames();
    const first = repository.save(list, undefined, home);
    await expect(open().save(list, undefined, home)).rejects.toMatchObject({
      message: 'ذخیره دیگری در حال انجام است.',
    });
    await first;
    expect(phone.takeNames()).toEqual(['POST /account/addresses']);
  });

  test.each(['{"method":', '[]', '{"method":"PATCH","path":"/a","body":{"operation_id":"?"}}'])(
    'a note that nobody could send, such as %s, keeps no address from being saved',
    async (note) => {
      await phone.secureStore.write(`zelvora.saved-address-operation.${phone.auth.accountId}`, note);
      expect(await repository.pending()).toEqual({});
      expect(await repository.save(await repository.list(), undefined, home)).toBeDefined();
    },
  );

  test('nothing is sent that could not be recorded', async () => {
    const list = await repository.list();
    phone.takeNames();
    phone.storeIsFull = true;
    await expect(repository.save(list, undefined, home)).rejects.toThrow('فضای خالی را بررسی کنید');
    expect(phone.takeNames()).toEqual([]);
  });

  test('an answer for somebody who has left is dropped, and found again by the same account', async () => {
    const list = await repository.list();
    const signedOut = { status: 401, message: 'دوباره وارد حساب شوید.' };
    phone.onRequest = async (_, ask) => {
      phone.onRequest = (_, next) => next();
      const answer = await ask();
      await phone.signIn();
      return answer;
    };
    await expect(repository.save(list, undefined, home)).rejects.toMatchObject(signedOut);
    await expect(repository.list()).rejects.toMatchObject(signedOut);
    expect(await open().recover()).toMatchObject({ label: 'خانه' });
  });

  test('the schema is that of the country, or of the shop', async () => {
    expect(await repository.schema()).toMatchObject({ country: 'IR' });
    expect(await repository.schema('TR')).toMatchObject({ country: 'TR' });
    await expect(repository.schema('a b')).rejects.toMatchObject({ status: 422 });
    expect(phone.takeNames().at(-1)).toBe('GET /account/addresses/schema?country=a+b');
  });
});
