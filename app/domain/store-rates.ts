import { persianDigits } from '../base/digits.ts';
import { isCalendarDay } from '../base/instant.ts';
import { isInteger, isJsonObject, type JsonObject, objectMap } from '../base/json.ts';

export interface StoreRate {
  readonly code: 'USD' | 'CNY';
  readonly label: string;
  /** What one unit costs. */
  readonly priceToman: number;
  /** The day from which the rate applies: yyyy-mm-dd. */
  readonly effectiveDate: string;
  /** The same day for the shopper, in the solar Hijri calendar when the shop gives it. */
  readonly displayDate: string;
  /** Whether the shop calls the rate out of date, when it says so. */
  readonly stale: boolean | undefined;
}

const currencies = [
  { code: 'USD', key: 'usd', priceKey: 'dollar_price', label: 'دلار آمریکا' },
  { code: 'CNY', key: 'cny', priceKey: 'yuan_price', label: 'یوان چین' },
] as const;
const highestPrice = 999_999_999_999;

/** The exchange rates that the shop's Toman prices stand on: dollar first, then yuan. */
export class StoreRates {
  /** Names this state of the rates; an edit says which one it started from. */
  readonly revision: string;
  readonly rates: readonly StoreRate[];

  private constructor(revision: string, rates: readonly StoreRate[]) {
    this.revision = revision;
    this.rates = rates;
  }

  /** Reads the shop's "currency" object, all or nothing. The storefront's own form may leave out the unit. */
  static parse(value: unknown, { storefront = false } = {}): StoreRates | undefined {
    if (!isJsonObject(value)) return undefined;
    if (value.unit !== 'IRT' && !(storefront && !Object.hasOwn(value, 'unit'))) return undefined;
    const revision = value.state_revision;
    if (typeof revision !== 'string' || !/^sha256:[a-f0-9]{64}$/.test(revision)) return undefined;
    const rates = currencies
      .map((currency) => readRate(value, currency))
      .filter((rate) => rate !== undefined);
    return rates.length === currencies.length ? new StoreRates(revision, rates) : undefined;
  }

  /** True for a day that the calendar has, written as yyyy-mm-dd. */
  static validDate(text: string): boolean {
    return isCalendarDay(text);
  }
}

function readRate(json: JsonObject, currency: (typeof currencies)[number]): StoreRate | undefined {
  const { code, key, label } = currency;
  const priceToman = json[currency.priceKey];
  const effectiveDate = json[`${key}_effective_date`];
  const displayDate = json[`${key}_display_date`];
  const { stale } = objectMap(objectMap(json.freshness)[key]);
  if (!isInteger(priceToman) || priceToman <= 0 || priceToman > highestPrice) return undefined;
  if (typeof effectiveDate !== 'string' || !StoreRates.validDate(effectiveDate)) return undefined;
  return {
    code,
    label,
    priceToman,
    effectiveDate,
    displayDate:
      typeof displayDate === 'string' && /^[۰-۹0-9]{4}\/[۰-۹0-9]{2}\/[۰-۹0-9]{2}$/.test(displayDate)
        ? displayDate
        : persianDigits(effectiveDate),
    stale: typeof stale === 'boolean' ? stale : undefined,
  };
}
