/*
 * Describes two request forms as plain data, one for having circuit boards made and one for
 * finding parts. Each has its fields, the limits of its upload and rules that go beyond a single
 * field. Nothing is enforced here, so the code that reads a form has to apply them. For boards, a
 * quantity of 12 lies within `min` and `max` but breaks `quantity_multiple`, while 10 and 15 fit.
 * The upload limits are 20 MiB for boards and 5 MiB for parts.
 */
import type { JsonObject } from '../../app/base/json.ts';

/**
 * Closes both forms, so an edit here changes both of them, while each `revision` is written out by
 * hand and stays as it is. The spread copies only the list: the field objects are the same ones in
 * both forms, and changing one at run time would show in the other.
 */
const contact: JsonObject[] = [
  { key: 'contact_name', label: 'نام و نام خانوادگی', required: true, max_length: 80 },
  { key: 'mobile', label: 'شماره همراه', type: 'phone', required: true },
  { key: 'email', label: 'ایمیل', type: 'email', max_length: 120 },
  { key: 'company', label: 'شرکت یا فروشگاه', max_length: 80 },
  { key: 'notes', label: 'توضیحات', type: 'textarea', max_length: 2000 },
  {
    key: 'consent',
    label: 'با بررسی مشخصات و فایل درخواست از سوی فروشگاه موافقم.',
    type: 'checkbox',
    required: true,
  },
];

/**
 * Object keys come out as strings, so the layer counts become '1', '2', '4' and '6', and a
 * `default` must be the string '2' to match. JavaScript lists whole-number keys first, in
 * ascending order, and the others as written, which decides the order of the choices.
 */
const choices = (labels: Readonly<Record<string, string>>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));

/** What the shop asks of who wants a board made, or parts found. */
export const requestForms: readonly JsonObject[] = [
  {
    id: 'pcb',
    revision: 'pcb-4',
    fields: [
      { key: 'board_name', label: 'نام برد', max_length: 60 },
      {
        key: 'board_width',
        label: 'طول برد (میلی‌متر)',
        type: 'number',
        required: true,
        min: 5,
        max: 500,
        step: 0.1,
      },
      {
        key: 'board_height',
        label: 'عرض برد (میلی‌متر)',
        type: 'number',
        required: true,
        min: 5,
        max: 500,
        step: 0.1,
      },
      {
        key: 'board_quantity',
        label: 'تعداد',
        type: 'number',
        required: true,
        min: 5,
        max: 10_000,
        default: 5,
      },
      {
        key: 'layers',
        label: 'تعداد لایه‌ها',
        type: 'select',
        required: true,
        default: '2',
        options: choices({ 1: 'یک لایه', 2: 'دو لایه', 4: 'چهار لایه', 6: 'شش لایه' }),
      },
      {
        key: 'mask_color',
        label: 'رنگ چاپ محافظ',
        type: 'select',
        default: 'green',
        options: choices({ green: 'سبز', blue: 'آبی', black: 'مشکی', white: 'سفید', red: 'قرمز' }),
      },
      {
        key: 'finish',
        label: 'پوشش پدها',
        type: 'select',
        default: 'hasl',
        options: choices({ hasl: 'قلع‌اندود (HASL)', enig: 'طلا (ENIG)' }),
      },
      {
        key: 'assembly',
        label: 'مونتاژ قطعات',
        type: 'select',
        default: 'no',
        options: choices({ no: 'فقط برد خام', yes: 'برد با قطعات' }),
      },
      ...contact,
    ],
    upload: { required: true, max_bytes: 20_971_520, extensions: ['zip', 'rar', '7z'] },
    rules: { quantity_multiple: 5 },
  },
  {
    id: 'foreign',
    revision: 'foreign-2',
    fields: [
      {
        key: 'items',
        label: 'قطعات',
        type: 'items',
        fields: [
          { key: 'part_number', label: 'پارت‌نامبر', max_length: 80 },
          { key: 'name', label: 'نام قطعه', max_length: 120 },
          { key: 'url', label: 'لینک محصول', max_length: 500 },
          { key: 'quantity', label: 'تعداد', type: 'number', required: true, min: 1, step: 1, default: 1 },
        ],
      },
      {
        key: 'delivery',
        label: 'زمان تحویل',
        type: 'select',
        required: true,
        default: 'normal',
        options: choices({ normal: 'عادی، سه تا چهار هفته', fast: 'فوری، ده روز' }),
      },
      ...contact,
    ],
    upload: { required: false, max_bytes: 5_242_880, extensions: ['xlsx', 'xls', 'csv', 'pdf', 'txt'] },
    rules: { max_items: 10, items_or_file: true },
  },
];
