import { beforeEach, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import type { HttpResponse } from '../../../platform/platform.ts';
import { AddressPhone, homeAddress } from '../address-phone.testing.ts';
import type { SavedAddress } from '../saved-address.ts';
import { SavedAddressRepository } from '../saved-address-repository.ts';
import { SavedAddressEditorState } from './saved-address-editor-state.ts';
import { SavedAddressesState } from './saved-addresses-state.ts';

const refusal = 'ذخیره انجام نشد. فهرست نشانی‌ها را به‌روز کنید.';
const offline = 'ارتباط با فروشگاه برقرار نشد. دوباره تلاش کنید.';

let phone: AddressPhone;
let repository: SavedAddressRepository;
let tablet: SavedAddressRepository;
beforeEach(async () => {
  phone = await new AddressPhone().signIn();
  repository = new SavedAddressRepository(phone.auth, phone.secureStore);
  const other = await new AddressPhone(phone.account).signIn();
  tablet = new SavedAddressRepository(other.auth, other.secureStore);
  await tablet.save(await tablet.list(), undefined, homeAddress);
});

async function edit(): Promise<{ editor: SavedAddressEditorState; address: SavedAddress }> {
  const list = await repository.list();
  const [address] = list.items;
  if (!address) throw new Error('The book is empty');
  const editor = new SavedAddressEditorState(repository, list, address);
  await editor.load();
  return { editor, address };
}

const loseRequest = async (): Promise<HttpResponse> => Promise.reject(new ConnectionError('Offline'));
const reachShop = (_: string, ask: () => Promise<HttpResponse>) => ask();

test('a new address begins in the country of the shop, and another country has another form', async () => {
  const editor = new SavedAddressEditorState(repository, await repository.list(), undefined);
  await editor.load();
  expect(editor.values).toEqual({ country: 'IR' });
  expect(editor.fields.map(({ key }) => key)).toEqual([
    'country',
    'state',
    'city',
    'address_1',
    'address_2',
    'postcode',
    'label',
  ]);
  editor.change('state', 'THR');
  editor.change('city', 'دبی');
  phone.onRequest = loseRequest;
  editor.change('country', 'AE');
  expect(editor.busy).toBe(true);
  await expect.poll(() => editor.busy).toBe(false);
  expect(editor).toMatchObject({ ready: false, error: offline });
  // It is the country that was chosen which is asked for again.
  phone.onRequest = reachShop;
  await editor.load();
  expect(editor).toMatchObject({
    ready: true,
    error: undefined,
    values: { country: 'AE', state: '', city: 'دبی' },
  });
});

test('a shop that answers with another country than the chosen one has it shown', async () => {
  const { editor } = await edit();
  const { edition } = editor;
  const schema = vi.spyOn(repository, 'schema').mockResolvedValue({ country: 'IR', fields: [] });
  editor.change('country', 'TR');
  await expect.poll(() => editor.busy).toBe(false);
  expect(schema).toHaveBeenCalledWith('TR');
  expect(editor.values).toMatchObject({ country: 'IR', state: '' });
  expect(editor.edition).toBeGreaterThan(edition);
});

test('what another device has changed is not overwritten before the address was opened anew', async () => {
  const { editor, address } = await edit();
  editor.change('city', 'کرج');
  await tablet.save(await tablet.list(), address, { city: 'قم' });
  for (let attempt = 0; attempt < 2; attempt++) {
    expect(await editor.save()).toBeUndefined();
    expect(editor).toMatchObject({ error: refusal, unsettled: false, values: { city: 'کرج' } });
  }
  expect((await repository.list()).items[0]?.json.city).toBe('قم');
  const { editor: next } = await edit();
  next.change('city', 'کرج');
  expect((await next.save())?.address?.json.city).toBe('کرج');
});

test('a new address that was refused because the book has changed is taken with the next press, once', async () => {
  const editor = new SavedAddressEditorState(repository, await repository.list(), undefined);
  await editor.load();
  for (const [key, text] of Object.entries(homeAddress)) editor.change(key, text);
  await tablet.save(await tablet.list(), undefined, { ...homeAddress, label: 'کار' });
  expect([await editor.save(), editor.error]).toEqual([undefined, refusal]);
  const [saved, again] = await Promise.all([editor.save(), editor.save()]);
  expect(saved?.address).toMatchObject({ label: 'خانه' });
  expect([again, editor.error]).toEqual([undefined, undefined]);
});

test('after a save without an answer only the way back is open, and the book settles it', async () => {
  const { editor } = await edit();
  editor.change('city', 'کرج');
  phone.onRequest = async (name, ask) => {
    if (name.startsWith('PATCH')) await ask();
    throw new ConnectionError('No answer');
  };
  await editor.save();
  expect(editor).toMatchObject({ unsettled: true, error: offline });
  phone.onRequest = (_, ask) => ask();
  const book = new SavedAddressesState(repository);
  await book.run();
  expect(book).toMatchObject({ pending: true, busy: false, error: undefined });
  await book.run(() => repository.recover());
  expect(book.pending).toBe(false);
  expect(book.list?.items[0]?.summary).toContain('کرج');
});

test('a refused change of the book is told; once the book is read again the next one is taken', async () => {
  const book = new SavedAddressesState(repository);
  await book.run();
  const makeDefault = () => {
    const { list } = book;
    const [address] = list?.items ?? [];
    if (!list || !address) throw new Error('The book is empty');
    return book.run(() => repository.setDefault(list, address, 'billing'));
  };
  await tablet.save(await tablet.list(), undefined, { ...homeAddress, label: 'کار' });
  await makeDefault();
  expect([book.error, book.pending]).toEqual([refusal, false]);
  await book.run();
  await makeDefault();
  expect([book.error, book.list?.items.length]).toEqual([undefined, 2]);
});

test('what was saved without a network waits for the shopper: by itself the book is only read', async () => {
  const editor = new SavedAddressEditorState(repository, await repository.list(), undefined);
  await editor.load();
  for (const [key, text] of Object.entries({ ...homeAddress, label: 'کار' })) editor.change(key, text);
  phone.onRequest = loseRequest;
  await editor.save();
  expect(editor).toMatchObject({ unsettled: true, isCutOff: false, error: offline });
  const book = new SavedAddressesState(repository);
  await Promise.all([book.run(), book.run()]);
  await book.heal();
  expect(book).toMatchObject({ isCutOff: true, pending: true, error: offline, list: undefined });
  phone.onRequest = reachShop;
  phone.takeNames();
  await book.heal();
  expect(phone.takeNames()).toEqual(['GET /account/addresses']);
  expect(book).toMatchObject({ isCutOff: false, pending: true, error: undefined });
  await book.run(() => repository.recover());
  expect(book.pending).toBe(false);
  expect(book.list?.items.map(({ label }) => label)).toEqual(['خانه', 'کار']);
});
