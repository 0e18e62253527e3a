import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { AddressField } from './address-field.ts';
import { orderedAddressFields } from './ordered-address-fields.ts';

const iran = { country: 'IR' };
const required = { required: true, label: 'نام <b>کوچه</b>' };

test.each<[JsonObject, JsonObject, string, string | undefined]>([
  [{ key: 'postcode' }, iran, '۱۲۳۴۵۶۷۸۹۰', undefined],
  [{ key: 'postcode' }, iran, '12345 67890', 'کد پستی باید ۱۰ رقم باشد.'],
  [{ key: 'postcode' }, iran, '123456789', 'کد پستی باید ۱۰ رقم باشد.'],
  [{ key: 'postcode' }, iran, '', undefined],
  [{ key: 'postcode' }, { country: 'ir' }, '9', undefined],
  [{ key: 'address_1', ...required }, iran, '  ', 'نشانی دقیق را وارد کنید.'],
  [{ key: 'address_1', ...required }, {}, '', 'نام کوچه را وارد کنید.'],
  [{ key: 'city', required: 'true' }, iran, '', undefined],
  [{ key: 'city', required: true }, iran, '', 'city را وارد کنید.'],
  [{ key: 'mail', type: 'email' }, iran, 'a@b', 'ایمیل معتبر وارد کنید.'],
  [{ key: 'email' }, iran, 'a b@c.d', 'ایمیل معتبر وارد کنید.'],
  [{ key: 'email' }, iran, ' a@b.c ', undefined],
  [{ key: 'email' }, iran, '', undefined],
  [{ key: 'phone', required: true, label: 'تلفن' }, iran, 'abc', undefined],
])('%j of %j with "%s": %s', (field, values, text, fault) => {
  expect(new AddressField(field, values).validate(text)).toBe(fault);
});

test("the country decides on a field's words, options and length", () => {
  const options: JsonObject[] = [{ value: 1, label: '<i>یک</i>' }, { label: 'دو' }];
  const field = { key: 'postcode', label: 'کد', options, options_by_country: {}, max_length: '40' };
  expect(new AddressField(field, iran)).toMatchObject({ label: 'کد پستی', hint: '۱۰ رقم', maxLength: 40 });
  expect(new AddressField({ ...field, max_length: 0 }, {})).toMatchObject({
    label: 'کد',
    hint: undefined,
    maxLength: undefined,
    options: [
      { value: '1', label: 'یک' },
      { value: '', label: 'دو' },
    ],
  });
  const byCountry: JsonObject = { ...field, options_by_country: { TR: [{ value: 'a', label: 'a' }] } };
  expect(new AddressField(byCountry, iran).options).toEqual([]);
  expect(new AddressField(byCountry, { country: 'TR' }).options).toHaveLength(1);
});

test('an address in Iran is written from the large to the small; others keep their order', () => {
  const fields = ['email', 'postcode', 'city', undefined, 'country', 'city', 'state', 'first_name'].map(
    (key, at) => ({ at, ...(key && { key }) }),
  );
  const order = (country: string) => orderedAddressFields(['x', ...fields], country).map(({ at }) => at);
  expect(order('IR')).toEqual([4, 6, 2, 5, 1, 0, 3, 7]);
  expect(order('TR')).toEqual([0, 1, 2, 3, 4, 5, 6, 7]);
  expect(orderedAddressFields({ key: 'city' }, 'IR')).toEqual([]);
});
