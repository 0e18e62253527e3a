import {
  intValue,
  type JsonObject,
  type JsonValue,
  objectList,
  objectMap,
  parseDecimal,
  textForm,
} from '../../base/json.ts';
import { writtenNumber } from '../../base/written-number.ts';
import { contactKeys } from './contact-defaults.ts';
import { RequestField } from './request-field.ts';

const largestFile = 20_971_520;
const mostItems = 10;
/** A row of a list of items counts when one of these says what is wanted. */
const namingKeys = ['name', 'part_number', 'url'];

/** A form that the shop describes: what it asks for, and what may be sent. */
export class RequestFormSchema {
  /** As the shop has sent it. */
  readonly json: JsonObject;
  readonly id: string;
  readonly revision: string;
  readonly fields: readonly RequestField[];
  readonly uploadRequired: boolean;
  /** Of the attached file. */
  readonly maxBytes: number;
  /** In lower case. */
  readonly extensions: readonly string[];
  readonly rules: JsonObject;

  constructor(json: JsonObject) {
    const upload = objectMap(json.upload);
    this.json = json;
    this.id = textForm(json.id);
    this.revision = textForm(json.revision);
    this.fields = objectList(json.fields).map((field) => new RequestField(field));
    this.uploadRequired = upload.required === true;
    this.maxBytes = clamp(intValue(upload.max_bytes), 0, largestFile);
    this.extensions = (Array.isArray(upload.extensions) ? upload.extensions : [])
      .filter((extension) => typeof extension === 'string')
      .map((extension) => extension.toLowerCase());
    this.rules = objectMap(json.rules);
  }

  get maxItems(): number {
    return clamp(intValue(this.rules.max_items, mostItems), 1, mostItems);
  }

  /** What the shopper has to mend, by field key ("items.0.name" in a list), in the order of the form. */
  validate(values: JsonObject, hasFile: boolean): Map<string, string> {
    const errors = new Map<string, string>();
    for (const field of this.fields) {
      if (field.type === 'items') this._validateItems(field, values, hasFile, errors);
      else put(errors, field.key, field.validate(fieldValue(values, field.key)));
    }
    if (this.uploadRequired && !hasFile) errors.set('attachment', 'فایل ساخت را اضافه کنید.');
    const multiple = parseDecimal(textForm(this.rules.quantity_multiple));
    const quantity = writtenNumber(textForm(fieldValue(values, 'board_quantity')));
    if (multiple && quantity !== undefined && quantity % multiple !== 0)
      errors.set('board_quantity', `تعداد باید مضرب ${multiple} باشد.`);
    return errors;
  }

  /** The field that a fault's key stands for, as the shopper knows it; nothing for the file. */
  placeOf(key: string): string | undefined {
    const field = this.fields.find((field) => field.key === key);
    if (field) return field.label;
    const [list, row, part] = key.split('.');
    const column = this.fields.find(({ key }) => key === list)?.fields.find(({ key }) => key === part);
    return column && `قطعه ${Number(row) + 1} · ${column.label}`;
  }

  /** What a new draft begins with. */
  defaults(): JsonObject {
    return Object.fromEntries(this.fields.map((field) => [field.key, this._defaultOf(field)]));
  }

  /** What a new row of a list begins with. */
  itemDefaults(field: RequestField): JsonObject {
    return Object.fromEntries(field.fields.map(({ key, default: value }) => [key, value ?? '']));
  }

  /** Whether somebody has filled in anything. A new draft holds the form's own values and who asks from the start. */
  isFilled(values: JsonObject): boolean {
    return this.fields.some((field) => !contactKeys.includes(field.key) && holdsEntry(field, values));
  }

  /** The fields as they are sent. */
  payload(values: JsonObject): JsonObject {
    return Object.fromEntries(
      this.fields.map((field) => {
        const value = fieldValue(values, field.key);
        return [field.key, field.type === 'items' ? sentItems(field, value) : field.normalize(value)];
      }),
    );
  }

  private _defaultOf(field: RequestField): JsonValue {
    if (field.type === 'items') return [this.itemDefaults(field)];
    return field.type === 'checkbox' ? '' : (field.default ?? '');
  }

  private _validateItems(
    list: RequestField,
    values: JsonObject,
    hasFile: boolean,
    errors: Map<string, string>,
  ): void {
    const rows = objectList(fieldValue(values, list.key));
    if (rows.length > this.maxItems) errors.set(list.key, `حداکثر ${this.maxItems} قلم وارد کنید.`);
    rows.forEach((row, index) => {
      if (!counts(row)) return;
      for (const field of list.fields)
        put(errors, `${list.key}.${index}.${field.key}`, field.validate(fieldValue(row, field.key)));
    });
    if (this.rules.items_or_file === true && !hasFile && !rows.some(counts))
      errors.set(list.key, 'حداقل یک قطعه یا فایل لیست خرید اضافه کنید.');
  }
}

/** The shop names the fields: one called "constructor" must not find what every object has. */
export function fieldValue(values: JsonObject, key: string): JsonValue | undefined {
  return Object.hasOwn(values, key) ? values[key] : undefined;
}

function holdsEntry(field: RequestField, values: JsonObject): boolean {
  const value = fieldValue(values, field.key);
  if (field.type === 'items') {
    return objectList(value).some((row) => field.fields.some((part) => holdsEntry(part, row)));
  }
  const text = textForm(value).trim();
  return text !== '' && text !== textForm(field.default);
}

function sentItems(list: RequestField, value: JsonValue | undefined): JsonObject[] {
  return objectList(value)
    .filter(counts)
    .map((row) =>
      Object.fromEntries(
        list.fields.map((field) => [field.key, field.normalize(fieldValue(row, field.key))]),
      ),
    );
}

function counts(row: JsonObject): boolean {
  return namingKeys.some((key) => textForm(fieldValue(row, key)).trim() !== '');
}

function put(errors: Map<string, string>, key: string, message: string | undefined): void {
  if (message !== undefined) errors.set(key, message);
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
