/*
 * Turns the shop's JSON description of a form field into rules, and applies them to what the
 * shopper enters. The constructor reads the description once; normalize and validate then work
 * from its read-only properties and keep no state between calls. The two are independent:
 * normalize passes on what it cannot convert, and validate is what reports it, with the first
 * message that applies.
 */
import { type JsonObject, type JsonValue, objectList, parseDecimal, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import { writtenNumber } from '../../base/written-number.ts';
import { normalizePhone } from '../sign-in/normalize-phone.ts';

/** One choice of a select field. */
export interface RequestOption {
  readonly value: string;
  readonly label: string;
}

/** One field of a form that the shop describes, with the rules for what is written into it. */
export class RequestField {
  readonly key: string;
  readonly label: string;
  readonly type: string;
  readonly required: boolean;
  readonly maxLength: number | undefined;
  readonly min: number | undefined;
  readonly max: number | undefined;
  readonly step: number | undefined;
  readonly default: JsonValue | undefined;
  readonly options: readonly RequestOption[];
  /** The fields of each row, for a list of items. */
  readonly fields: readonly RequestField[];

  constructor(json: JsonObject) {
    this.key = textForm(json.key);
    this.label = textForm(json.label);
    this.type = textForm(json.type, 'text');
    this.required = json.required === true;
    // A fraction is cut off, so 12.7 becomes 12; a limit written as a string counts as no limit.
    this.maxLength = typeof json.max_length === 'number' ? Math.trunc(json.max_length) : undefined;
    this.min = parseDecimal(textForm(json.min));
    this.max = parseDecimal(textForm(json.max));
    this.step = parseDecimal(textForm(json.step));
    // Turns null into undefined, while false, 0 and an empty string stay as defaults.
    this.default = json.default ?? undefined;
    this.options = objectList(json.options).map(({ value, label }) => ({
      value: textForm(value),
      label: textForm(label),
    }));
    this.fields = objectList(json.fields).map((field) => new RequestField(field));
  }

  /** The value as it is sent. */
  normalize(value: JsonValue | undefined): JsonValue {
    switch (this.type) {
      case 'phone':
        // A number that cannot be read is sent as it was entered, and a missing value as null.
        return normalizePhone(textForm(value)) ?? value ?? null;
      case 'number':
        return writtenNumber(textForm(value)) ?? value ?? null;
      case 'checkbox':
        return value === 'yes' ? 'yes' : '';
      default:
        return typeof value === 'string' ? value.trim() : (value ?? null);
    }
  }

  /** What the shopper has to mend, or nothing. */
  validate(value: JsonValue | undefined): string | undefined {
    const text = textForm(value).trim();
    if (this.required && (text === '' || (this.type === 'checkbox' && text !== 'yes')))
      return 'این بخش را تکمیل کنید.';
    // An optional field left empty is valid whatever its type, so the checks below always have
    // text to work on.
    if (text === '') return undefined;
    // Spreading counts code points, so an emoji outside the basic plane counts as one and not as
    // the two units of length.
    if (this.maxLength !== undefined && [...text].length > this.maxLength)
      return `حداکثر ${this.maxLength} نویسه وارد کنید.`;
    // The link rule hangs on the key and not on the type, and runs once the type has no complaint.
    return this._validateType(text) ?? (this.key === 'url' ? validateUrl(text) : undefined);
  }

  private _validateType(text: string): string | undefined {
    switch (this.type) {
      case 'phone':
        return normalizePhone(text) === undefined ? 'شماره همراه را به‌درستی وارد کنید.' : undefined;
      case 'email':
        return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text) ? undefined : 'ایمیل را به‌درستی وارد کنید.';
      case 'select':
        // Compares with the option's value, not its label; without options, no text passes.
        return this.options.some((option) => option.value === text)
          ? undefined
          : 'یکی از گزینه‌های معتبر را انتخاب کنید.';
      case 'number':
        return this._validateNumber(writtenNumber(text));
      default:
        return undefined;
    }
  }

  private _validateNumber(number: number | undefined): string | undefined {
    const { min, max, step } = this;
    if (number === undefined) return 'عدد معتبر وارد کنید.';
    if (min !== undefined && number < min) return `کمترین مقدار ${min} است.`;
    if (max !== undefined && number > max) return `بیشترین مقدار ${max} است.`;
    // A step of zero or less sets no grid, which also keeps the division below from dividing by
    // zero.
    if (step === undefined || step <= 0) return undefined;
    // Steps are counted from the minimum, or from 0 without one: with min 5 and step 10, 25 gives
    // 2 and passes, while 20 gives 1.5 and is refused.
    const steps = (number - (min ?? 0)) / step;
    // Decimal steps seldom divide exactly: 0.3 / 0.1 is 2.9999999999999996, which the tolerance
    // still takes for 3.
    return Math.abs(steps - Math.round(steps)) > 0.000001 ? `مقدار را با گام ${step} وارد کنید.` : undefined;
  }
}

function validateUrl(text: string): string | undefined {
  const uri = Uri.parse(text);
  const isLink =
    uri && ['http', 'https'].includes(uri.scheme) && uri.host !== '' && uri.userInfo === undefined;
  return isLink ? undefined : 'لینک معتبر محصول را وارد کنید.';
}
