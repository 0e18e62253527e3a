import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import type { JsonObject } from '../../../base/json.ts';
import { AddressLocation } from '../address-location.ts';
import { AddressPhone } from '../address-phone.testing.ts';
import { AddressesState } from './addresses-state.ts';

const put = 'PUT /account/profile';

let phone: AddressPhone;
let state: AddressesState;
let toasts: string[];
let isValid: boolean;

function open(section = 'billing', locations = true): AddressesState {
  return new AddressesState({
    auth: phone.auth,
    platform: phone,
    addressMap: null,
    section,
    locations,
    clock: phone.clock,
    page: {
      validate: () => isValid,
      drawn: async () => undefined,
      toast: (message) => toasts.push(message),
      showTop: () => undefined,
    },
  });
}

beforeEach(async () => {
  phone = await new AddressPhone().signIn();
  toasts = [];
  isValid = true;
  state = open();
  await state.load();
  phone.takeNames();
});

const inAccount = () => phone.shop.accounts.profile(phone.account);

test('what was changed is saved, and nothing else is sent', async () => {
  await state.save();
  expect(toasts).toEqual(['نشانی به‌روز است.']);
  state.change('country', 'IR');
  state.change('state', 'THR');
  state.change('city', 'تهران');
  state.draft?.setLocation(new AddressLocation(35.7, 51.4));
  phone.requests.length = 0;
  await state.save();
  expect(phone.requests.find(({ name }) => name === put)?.body).toEqual({
    billing: { country: 'IR', state: 'THR', city: 'تهران' },
    address_locations: { billing: { lat: 35.7, lon: 51.4 } },
  });
  expect([toasts.at(-1), state.message, state.hasUnsavedWork]).toEqual(['نشانی ذخیره شد.', undefined, false]);
  state.change('country', 'TR');
  expect(state.values).toMatchObject({ country: 'TR', state: '' });
});

test('a field with a choice begins afresh only when somebody else has changed it', async () => {
  const identity = () => state.fields.find(({ field }) => field.key === 'country')?.identity;
  const before = identity();
  state.change('country', 'TR');
  expect([identity(), state.values.country]).toEqual([before, 'TR']);
  await state.discard();
  expect(identity()).not.toBe(before);
});

test('without a connection one goes on from what is known, and nothing is sent unseen', async () => {
  state.change('city', 'کرج');
  state.dispose();
  phone.onRequest = () => Promise.reject(new ConnectionError('Offline'));
  state = open('shipping');
  await state.load();
  expect(state).toMatchObject({
    section: 'shipping',
    offline: true,
    message: 'دریافت نشانی‌ها انجام نشد. دوباره تلاش کنید.',
  });
  state.section = 'billing';
  expect(state.values.city).toBe('کرج');
  phone.takeNames();
  await state.save();
  expect(state.message).toBe('دریافت آخرین نشانی انجام نشد. پیش‌نویس شما محفوظ است.');
  expect(phone.takeNames()).not.toContain(put);
});

test('a form with a fault is not sent', async () => {
  state.change('city', 'کرج');
  isValid = false;
  await state.save();
  expect(phone.takeNames()).toEqual([]);
});

describe('a save that does not end well', () => {
  const answer = (status: number, body: JsonObject) => {
    phone.shop.faults.plan('PUT /app-api/account/profile', { kind: 'refuse', status, body });
  };

  test.each<[string, () => void, { pending: boolean; message: string }]>([
    [
      'is refused for its content',
      () => answer(422, { code: 'invalid_address', message: 'نشانی درست نیست.' }),
      { pending: false, message: 'نشانی درست نیست.' },
    ],
    [
      'meets a shop in trouble',
      () => answer(500, { code: 'invalid_address', message: 'فعلاً نمی‌شود.' }),
      { pending: true, message: 'فعلاً نمی‌شود.' },
    ],
    [
      'has no answer',
      () => phone.shop.faults.plan('PUT /app-api/account/profile', { kind: 'drop-answer' }),
      {
        pending: true,
        message: 'نتیجه ذخیره مشخص نیست. پیش‌نویس محفوظ است؛ وضعیت را بررسی کنید.',
      },
    ],
    [
      'holds a field that the shop no longer knows',
      () => state.draft?.edit('fax', '1'),
      { pending: false, message: 'بخش‌های قابل ویرایش تغییر کرده‌اند. پیش‌نویس را بررسی کنید.' },
    ],
  ])('because it %s keeps what was typed', async (_, trouble, { pending, message }) => {
    state.change('city', 'کرج');
    trouble();
    await state.save();
    expect([state.message, state.draft?.pending !== undefined, state.values.city]).toEqual([
      message,
      pending,
      'کرج',
    ]);
  });

  test('is settled by the account after a restart, and not sent twice', async () => {
    state.change('city', 'کرج');
    phone.shop.faults.plan('PUT /app-api/account/profile', { kind: 'drop-answer' });
    await state.save();
    expect(state.canSave).toBe(false);
    state.dispose();
    state = open();
    await state.load();
    expect([state.hasUnsavedWork, inAccount().billing]).toMatchObject([false, { city: 'کرج' }]);
    expect(phone.takeNames().filter((name) => name === put)).toHaveLength(1);
  });

  test('because the other device was first shows both values', async () => {
    state.change('city', 'کرج');
    phone.shop.accounts.updateProfile(phone.account, { billing: { city: 'قم' } });
    await state.save();
    expect(state.message).toBe('نشانی حساب تغییر کرده است. موارد مشخص‌شده را بررسی کنید.');
    expect(state.draft?.conflicts.get('city')).toMatchObject({ mine: 'کرج', server: 'قم' });
    expect(state.labelOf('city')).toBe('شهر');
    state.draft?.resolve('city', { keepMine: true });
    await state.save();
    expect(inAccount().billing).toMatchObject({ city: 'کرج' });
  });
});

test('points are not sent where they can no longer be set', async () => {
  state.draft?.setLocation(new AddressLocation(35.7, 51.4));
  state.dispose();
  state = open('billing', false);
  await state.load();
  await state.save();
  expect(state.message).toBe('بخش‌های قابل ویرایش تغییر کرده‌اند. پیش‌نویس را بررسی کنید.');
  expect(phone.takeNames()).not.toContain(put);
});

test('a text that is given up is gone from its field, also when the account has never had that field', async () => {
  const city = state.fields.find(({ field }) => field.key === 'city')?.controller;
  if (!city) throw new Error('There is no field for the city');
  city.value = 'کرج';
  state.change('city', 'کرج');
  await state.discard();
  expect([city.value, state.values.city]).toEqual(['', undefined]);
});

test('a number typed in Persian digits stays as it was typed', () => {
  const phoneField = state.fields.find(({ field }) => field.key === 'phone')?.controller;
  if (!phoneField) throw new Error('There is no phone field');
  phoneField.value = '۰۹۱۲ ۳';
  const { revision } = phoneField;
  state.change('phone', '0912 3');
  expect([phoneField.value, phoneField.revision]).toEqual(['۰۹۱۲ ۳', revision]);
});

test('what was typed is stored as soon as the application is left, and never for somebody else', async () => {
  const stored = () => phone.texts.get(`zelvora.address-draft.${phone.account}.billing`) ?? '';
  state.change('city', 'کرج');
  phone.device.state = 'inactive';
  await expect.poll(stored).toContain('کرج');
  await phone.signIn(new AddressPhone().account);
  state.change('city', 'قم');
  state.dispose();
  expect(await state.flushAll()).toBe(true);
  expect(stored()).not.toContain('قم');
});

test('a draft that can not be read can be dropped', async () => {
  state.dispose();
  phone.texts.set(`zelvora.address-draft.${phone.account}.billing`, '{');
  state = open();
  await state.load();
  expect(state.draft?.ready).toBe(false);
  await state.retryStorage();
  expect(state.draft?.ready).toBe(false);
  await state.dropStoredDraft();
  state.change('city', 'کرج');
  await state.save();
  expect(inAccount().billing).toMatchObject({ city: 'کرج' });
});
