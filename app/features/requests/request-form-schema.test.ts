/*
 * Checks how a form described by the shop judges and sends what a shopper enters. The first tables
 * try single values, limits and fault keys; the later tests build one small form with a list of
 * parts and run validate, defaults, isFilled and payload on it. Messages are compared word for
 * word, so a changed wording fails here.
 */
import { describe, expect, test } from 'vitest';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { RequestField } from './request-field.ts';
import { RequestFormSchema } from './request-form-schema.ts';

const empty = 'این بخش را تکمیل کنید.';

// An optional field left empty passes even with a minimum of 10. Persian digits count like Latin
// ones, and length goes by code points: three emoji are six UTF-16 units, yet fit a max_length of
// 3.
test.each<[JsonObject, JsonValue, string | undefined]>([
  [{ type: 'checkbox', required: true }, 'no', empty],
  [{ type: 'checkbox' }, '', undefined],
  [{ type: 'number', min: 10 }, '', undefined],
  [{ type: 'number', min: 10, step: 0.5 }, '12.5', undefined],
  [{ type: 'number', min: 10, step: 0.5 }, '۱۲٫۵', undefined],
  [{ type: 'number', min: 10, step: 0.5 }, '12.3', 'مقدار را با گام 0.5 وارد کنید.'],
  [{ type: 'number', min: 9, max: 3 }, '۵', 'کمترین مقدار 9 است.'],
  [{ type: 'number' }, '12x', 'عدد معتبر وارد کنید.'],
  [{ max_length: 3 }, '😀😀😀', undefined],
  [{ max_length: 3 }, 'چهار', 'حداکثر 3 نویسه وارد کنید.'],
  [{ type: 'select', options: [{ value: 2, label: 'دو' }] }, '2', undefined],
  [{ type: 'select' }, '2', 'یکی از گزینه‌های معتبر را انتخاب کنید.'],
  [{ key: 'url' }, 'ftp://shop.example/a', 'لینک معتبر محصول را وارد کنید.'],
  [{ key: 'url' }, 'https://me@shop.example/a', 'لینک معتبر محصول را وارد کنید.'],
  [{ key: 'url' }, 'https://shop.example/a', undefined],
  [{ type: 'hologram', required: true }, ' ', empty],
])('the field %j with %j', (field, value, message) => {
  expect(new RequestField({ key: 'field', ...field }).validate(value)).toBe(message);
});

// Limits are clamped: 50,000,000 bytes become 20,971,520 and 25 items become 10, while text that
// is no number falls back to 10 items.
test.each<[JsonObject, number, number]>([
  [{ upload: { max_bytes: 50_000_000 }, rules: { max_items: 0 } }, 20_971_520, 1],
  [{ upload: { max_bytes: -1 }, rules: { max_items: 25 } }, 0, 10],
  [{ rules: { max_items: 'many' } }, 0, 10],
])('the limits of %j', (form, maxBytes, maxItems) => {
  expect(new RequestFormSchema(form)).toMatchObject({ maxBytes, maxItems });
});

test.each([
  ['width', 'عرض برد'],
  ['items', 'قطعه‌ها'],
  ['items.1.name', 'قطعه 2 · نام'],
  ['attachment', undefined],
])('a fault of %s is known to the shopper as %s', (key, place) => {
  const schema = new RequestFormSchema({
    fields: [
      { key: 'width', label: 'عرض برد' },
      { key: 'items', type: 'items', label: 'قطعه‌ها', fields: [{ key: 'name', label: 'نام' }] },
    ],
  });
  // Rows count from 0 in keys but from 1 for the shopper, so 'items.1.name' is part 2.
  expect(schema.placeOf(key)).toBe(place);
});

describe('a list of parts', () => {
  const form = (rules: JsonObject) =>
    new RequestFormSchema({
      fields: [
        {
          key: 'items',
          type: 'items',
          fields: [
            { key: 'name', required: true },
            { key: 'part_number', max_length: 4 },
            { key: 'quantity', type: 'number', default: 1 },
          ],
        },
        { key: 'board_quantity', type: 'number', min: 100 },
      ],
      rules,
    });

  test('counts only rows that say what is wanted', () => {
    const schema = form({ items_or_file: true, max_items: 1 });
    // The first row names nothing, so its missing name is no fault and payload drops it, yet it
    // counts towards max_items: 2 rows against 1. The second row keeps its index 1.
    const values: JsonObject = {
      items: [
        { _row_id: 'a', quantity: 3 },
        { part_number: 'LM358', quantity: '۲' },
      ],
    };
    expect([...schema.validate(values, false)]).toEqual([
      ['items', 'حداکثر 1 قلم وارد کنید.'],
      ['items.1.name', empty],
      ['items.1.part_number', 'حداکثر 4 نویسه وارد کنید.'],
    ]);
    expect(schema.payload(values).items).toEqual([{ name: null, part_number: 'LM358', quantity: 2 }]);
    // The one default row holds only a quantity, which names nothing; a file makes up for it.
    const nothing = schema.defaults();
    expect(nothing).toEqual({ items: [{ name: '', part_number: '', quantity: 1 }], board_quantity: '' });
    expect(schema.validate(nothing, false).get('items')).toBe('حداقل یک قطعه یا فایل لیست خرید اضافه کنید.');
    expect(schema.validate(nothing, true).size).toBe(0);
  });

  // Quantity 1 is the form's own default and an emptied one is no entry, so just the 2 and the
  // '100' count as filled in.
  test.each<[what: string, change: JsonObject, isFilled: boolean]>([
    ['that was only looked at', { contact_name: 'سارا', items: [{ _row_id: 'a', quantity: 1 }] }, false],
    ['whose words were deleted again', { items: [{ name: ' ', quantity: '' }], board_quantity: '' }, false],
    ['with another number of something', { items: [{ name: '', quantity: 2 }] }, true],
    ['with a quantity', { board_quantity: '100' }, true],
  ])('a form %s', (_, change, isFilled) => {
    const schema = form({});
    expect(schema.isFilled({ ...schema.defaults(), ...change })).toBe(isFilled);
  });

  // The multiple is checked last and overwrites: 12 is below 100 too, but 12 % 5 leaves 2. A
  // multiple of 0 switches the check off.
  test.each([
    [5, '۱۵', 'کمترین مقدار 100 است.'],
    [5, '12', 'تعداد باید مضرب 5 باشد.'],
    [0, '112', undefined],
  ])('a multiple of %d and the quantity %s', (multiple, quantity, message) => {
    const errors = form({ quantity_multiple: multiple }).validate({ board_quantity: quantity }, false);
    expect(errors.get('board_quantity')).toBe(message);
  });
});

test('names that every object knows are fields like any other', () => {
  const schema = new RequestFormSchema({
    fields: ['constructor', '__proto__', '7'].map((key) => ({ key, required: true })),
  });
  // The Map keeps the order of the form, where a plain object would put '7' first.
  expect([...schema.validate({}, false).keys()]).toEqual(['constructor', '__proto__', '7']);
  // The brackets make '__proto__' an own property; written plainly it would set the prototype.
  const values = { ...schema.defaults(), ['__proto__']: 'x', constructor: 'y', 7: 'z' } as JsonObject;
  expect(schema.validate(values, false).size).toBe(0);
  expect(JSON.parse(JSON.stringify(schema.payload(values)))).toEqual(values);
});
