/*
 * Keeps the exchange rates in one settings record laid over built-in values, and gives them out as
 * JSON in the bootstrap and in a tagged document. Readers fetch the rates anew each time, so a
 * change shows in the next answer.
 */
import { persianDigits } from '../../app/base/digits.ts';
import { type JsonObject, objectMap } from '../../app/base/json.ts';
import { hexDigest } from '../catalog/photos.ts';
import { taggedJson } from '../http/tagged.ts';
import type { Shop } from '../shop.ts';

export interface Rates {
  /** Toman for one unit. */
  readonly dollar: number;
  readonly yuan: number;
  /** "yyyy-mm-dd" */
  readonly dollarDate: string;
  readonly yuanDate: string;
  /** The shop's people should look at the rate again. */
  readonly dollarStale: boolean;
  readonly yuanStale: boolean;
}

const setting = 'rates';
const first: Rates = {
  dollar: 129_500,
  yuan: 18_150,
  dollarDate: '2026-12-21',
  yuanDate: '2026-12-14',
  dollarStale: false,
  yuanStale: true,
};

/** The exchange rates that prices follow, for the bootstrap and for the storefront's own document. */
export function rateRoutes(shop: Shop): void {
  shop.offer(() => ({ members: { currency: ratesJson(ratesOf(shop)) } }));
  shop.router.add('GET', '/wp-json/zelvora/v1/events/search-freshness', (request) =>
    taggedJson(request.header('if-none-match'), { currency: ratesJson(ratesOf(shop)) }),
  );
}

export function ratesOf(shop: Shop): Rates {
  // Stored members replace the built-in ones singly: with only a dollar rate stored, the yuan
  // stays at 18150.
  return { ...first, ...(objectMap(shop.settings.get(setting)) as Partial<Rates>) };
}

/** Changes rates at once, and publishes the event. */
export function setRates(shop: Shop, change: Partial<Rates>): void {
  // Stored before the event is published, so a client that reloads on the event finds the new
  // rates.
  shop.settings.set(setting, { ...ratesOf(shop), ...change });
  shop.events.publish('currency.updated');
}

/**
 * The revision covers the whole record, so changing only a stale flag changes it too.
 */
export function ratesJson(rates: Rates): JsonObject {
  return {
    unit: 'IRT',
    state_revision: `sha256:${hexDigest('rates', JSON.stringify(rates))}`,
    dollar_price: rates.dollar,
    usd_effective_date: rates.dollarDate,
    usd_display_date: persianDate(rates.dollarDate),
    yuan_price: rates.yuan,
    cny_effective_date: rates.yuanDate,
    cny_display_date: persianDate(rates.yuanDate),
    freshness: { usd: { stale: rates.dollarStale }, cny: { stale: rates.yuanStale } },
  };
}

/**
 * UTC matches the midnight that persianDate builds, so the server's own time zone cannot shift the
 * day.
 */
const calendar = new Intl.DateTimeFormat('en-u-ca-persian-nu-latn', {
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  timeZone: 'UTC',
});

/** "2026-12-21" in the solar Hijri calendar: «۱۴۰۵/۰۹/۳۰» */
function persianDate(date: string): string {
  // Parts are picked by type, because the locale's own order and separators are not the ones
  // wanted.
  const parts = new Map(
    calendar.formatToParts(new Date(`${date}T00:00:00Z`)).map(({ type, value }) => [type, value]),
  );
  return persianDigits(`${parts.get('year')}/${parts.get('month')}/${parts.get('day')}`);
}
