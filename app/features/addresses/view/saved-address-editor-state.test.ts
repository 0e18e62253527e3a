import { beforeEach, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import type { HttpResponse } from '../../../platform/platform.ts';
import { AddressLocation } from '../address-location.ts';
import { AddressPhone, homeAddress } from '../address-phone.testing.ts';
import type { SavedAddress } from '../saved-address.ts';
import { SavedAddressRepository } from '../saved-address-repository.ts';
import { SavedAddressEditorState } from './saved-address-editor-state.ts';
import { SavedAddressesState } from './saved-addresses-state.ts';

const refusal = 'ذخیره انجام نشد. فهرست نشانی‌ها را به‌روز کنید.';
const goesOn = 'ارتباط با فروشگاه برقرار نشد. نشانی محفوظ است';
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
  await editor.open();
  return { editor, address };
}

const loseRequest = async (): Promise<HttpResponse> => Promise.reject(new ConnectionError('Offline'));
const reachShop = (_: string, ask: () => Promise<HttpResponse>) => ask();

test('a new address begins in the country of the shop, and another country has another form', async () => {
  const editor = new SavedAddressEditorState(repository, await repository.list(), undefined);
  await editor.open();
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
  expect(editor.isUnsaved).toBe(true);
  editor.change('country', 'AE');
  expect(editor).toMatchObject({ busy: true, isUnsaved: true });
  await expect.poll(() => editor.busy).toBe(false);
  expect(editor).toMatchObject({ ready: false, error: offline });
  // It is the country that was chosen which is asked for again.
  phone.onRequest = reachShop;
  await editor.retry();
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

test('what was changed elsewhere is brought together with what was typed; the next save is taken', async () => {
  const { editor, address } = await edit();
  editor.change('city', 'کرج');
  editor.change('address_2', 'واحد ۵');
  editor.location = new AddressLocation(35, 51);
  await tablet.save(await tablet.list(), address, { city: 'قم', address_1: 'بلوار نور' });
  expect(await editor.save()).toBeUndefined();
  expect(editor.error).toBe(refusal);
  expect(editor.clashes).toEqual([{ label: 'شهر', value: 'قم' }]);
  expect(editor.values).toMatchObject({ city: 'کرج', address_1: 'بلوار نور', address_2: 'واحد ۵' });
  const saved = await editor.save();
  expect(saved?.address?.json).toMatchObject({ city: 'کرج', address_1: 'بلوار نور', location: { lat: 35 } });
});

test('a province follows its country, also to that of another device', async () => {
  const { editor, address } = await edit();
  await tablet.save(await tablet.list(), address, { country: 'TR', state: 'İzmir' });
  await editor.save();
  expect(editor).toMatchObject({ error: refusal, clashes: [], values: { country: 'TR', state: 'İzmir' } });
  expect(editor.fields.find(({ key }) => key === 'state')).toMatchObject({ options: [] });
});

test('an address that is gone is added again, and a new one stands on the new book', async () => {
  // Orders begin with another one: their own can't be removed.
  const work = await tablet.save(await tablet.list(), undefined, { ...homeAddress, label: 'کار' });
  for (const kind of ['billing', 'shipping'] as const) {
    if (work) await tablet.setDefault(await tablet.list(), work, kind);
  }
  const { editor, address } = await edit();
  const list = await repository.list();
  await tablet.remove(address);
  await editor.save();
  expect([editor.error, editor.notice]).toMatchObject([refusal, expect.stringContaining('حذف شده است')]);
  expect((await editor.save())?.address).toMatchObject({ label: 'خانه' });
  const other = new SavedAddressEditorState(repository, list, undefined);
  await other.open();
  for (const [key, text] of Object.entries(homeAddress)) other.change(key, text);
  expect(await other.save()).toBeUndefined();
  const [saved, again] = await Promise.all([other.save(), other.save()]);
  expect(saved?.address).toMatchObject({ label: 'خانه' });
  expect([again, other.error]).toEqual([undefined, undefined]);
});

test('after a save without an answer only the way back is open, and the book settles it', async () => {
  const { editor } = await edit();
  editor.change('city', 'کرج');
  phone.onRequest = async (name, ask) => {
    if (name.startsWith('PATCH')) await ask();
    throw new ConnectionError('No answer');
  };
  await editor.save();
  expect(editor).toMatchObject({
    unsettled: true,
    error: expect.stringContaining(goesOn),
    notice: undefined,
  });
  phone.onRequest = (_, ask) => ask();
  const book = new SavedAddressesState(repository);
  await book.run();
  expect(book).toMatchObject({ pending: true, busy: false, error: undefined });
  await book.run(() => repository.recover());
  expect(book.pending).toBe(false);
  expect(book.list?.items[0]?.summary).toContain('کرج');
});

test('a refused change of the book is told, and the next one stands on the new book', async () => {
  const book = new SavedAddressesState(repository);
  await book.run();
  const { list } = book;
  const [address] = list?.items ?? [];
  if (!list || !address) throw new Error('The book is empty');
  await tablet.save(await tablet.list(), undefined, { ...homeAddress, label: 'کار' });
  await book.run(() => repository.setDefault(list, address, 'billing'));
  expect([book.error, book.list?.items.length]).toEqual([refusal, 2]);
  phone.storeIsFull = false;
  phone.onRequest = loseRequest;
  await Promise.all([book.run(), book.run()]);
  expect([book.error, book.list?.items.length]).toEqual([offline, 2]);
});

test('an address that was saved without a network is saved by itself, once', async () => {
  const list = await repository.list();
  const settled: (string | undefined)[] = [];
  const editor = new SavedAddressEditorState(repository, list, undefined, (address) =>
    settled.push(address?.label),
  );
  await editor.open();
  for (const [key, text] of Object.entries({ ...homeAddress, label: 'کار' })) editor.change(key, text);
  phone.onRequest = loseRequest;
  await editor.save();
  await editor.heal();
  expect([editor.isCutOff, editor.unsettled, settled]).toEqual([true, true, []]);
  expect(editor.error).toContain(goesOn);
  // Whoever has gone back to the book sees it settled there.
  const book = new SavedAddressesState(repository);
  await book.run();
  expect([book.isCutOff, book.error]).toEqual([true, offline]);
  phone.onRequest = reachShop;
  await book.run();
  expect([book.isCutOff, book.pending]).toEqual([true, true]);
  await editor.heal();
  expect([editor.isCutOff, settled]).toEqual([false, ['کار']]);
  await book.heal();
  expect(book).toMatchObject({ isCutOff: false, pending: false, error: undefined });
  expect(book.list?.items.map(({ label }) => label)).toEqual(['خانه', 'کار']);
});
