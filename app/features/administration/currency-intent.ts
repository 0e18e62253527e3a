import { isInteger, type JsonObject, objectMap } from '../../base/json.ts';
import { isUuid, requestUuid } from '../../base/uuid.ts';
import { type StoreRate, StoreRates } from '../../domain/store-rates.ts';
import { adminFailure } from './admin-failure.ts';

export type CurrencyCode = StoreRate['code'];

const highestAmount = 9_999_999_999;

interface CurrencyChange {
  readonly code: CurrencyCode;
  /** Toman for one unit. */
  readonly amount: number;
  /** The day from which it applies: yyyy-mm-dd. */
  readonly date: string;
}

/** One edit of a rate, from before it is sent until its outcome is known. */
export class CurrencyIntent implements CurrencyChange {
  readonly id: string;
  readonly code: CurrencyCode;
  readonly amount: number;
  readonly date: string;
  /** The rates that the edit started from. */
  readonly before: StoreRates;

  constructor({ code, amount, date }: CurrencyChange, before: StoreRates, id = requestUuid()) {
    this.id = id;
    this.code = code;
    this.amount = amount;
    this.date = date;
    this.before = before;
  }

  /** Takes up an edit that an earlier run has kept. */
  static restore(record: string): CurrencyIntent {
    const { id, before: base, ...change } = objectMap(JSON.parse(record));
    const before = StoreRates.parse(base);
    if (!before || !isUuid(id) || !validCurrency(change)) {
      throw adminFailure(502);
    }
    return new CurrencyIntent(change, before, id);
  }

  /** The shop's fresh rates show this edit, and no other. */
  matches(fresh: StoreRates): boolean {
    if (fresh.revision === this.before.revision) return false;
    return fresh.rates.every((rate) => {
      if (rate.code === this.code) return rate.priceToman === this.amount && rate.effectiveDate === this.date;
      const former = this.before.rates.find(({ code }) => code === rate.code);
      return rate.priceToman === former?.priceToman && rate.effectiveDate === former.effectiveDate;
    });
  }

  /** What the shop is sent. */
  body(): JsonObject & { request_id: string } {
    return {
      request_id: this.id,
      expected_state_revision: this.before.revision,
      ...rateMembers(this.code, this.amount, this.date),
    };
  }

  /** What is kept of it. */
  receipt(): JsonObject {
    const rates = this.before.rates.map((rate) =>
      rateMembers(rate.code, rate.priceToman, rate.effectiveDate),
    );
    return {
      id: this.id,
      code: this.code,
      amount: this.amount,
      date: this.date,
      before: Object.assign({ unit: 'IRT', state_revision: this.before.revision }, ...rates),
    };
  }
}

export function validCurrency(
  change: Readonly<Record<keyof CurrencyChange, unknown>> | JsonObject,
): change is CurrencyChange & JsonObject {
  const { code, amount, date } = change;
  return (
    (code === 'USD' || code === 'CNY') &&
    isInteger(amount) &&
    amount >= 1 &&
    amount <= highestAmount &&
    typeof date === 'string' &&
    StoreRates.validDate(date)
  );
}

function rateMembers(code: CurrencyCode, price: number, date: string): JsonObject {
  return code === 'USD'
    ? { dollar_price: price, usd_effective_date: date }
    : { yuan_price: price, cny_effective_date: date };
}
