/*
 * Takes changes of the dollar or yuan rate from administrators and lets them ask later what became
 * of each. A POST queues the change and answers 202; the callback given to the queue applies it
 * when it is due. A revision of all rates ties the steps together: it is compared on arrival,
 * again on applying, and once more when the outcome is asked for.
 */
import { isInteger, type JsonObject } from '../../app/base/json.ts';
import { StoreRates } from '../../app/domain/store-rates.ts';
import { readAdminWrite, uncached } from '../http/admin-write.ts';
import { jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { type RateChange, RateChanges } from '../state/rate-changes.ts';
import { ratesJson, ratesOf, setRates } from './rates.ts';

const failing = 'rate-change-fails';

/** Administrators change an exchange rate. Changes are asynchronous: each holds after some seconds. */
export function adminCurrencyRoutes(shop: Shop): void {
  const { accounts, router, switches } = shop;
  switches.declare({ [failing]: 'the next change of an exchange rate is taken, and then fails' });
  const revisionNow = () => String(ratesJson(ratesOf(shop)).state_revision);
  // The revision may have moved while the change waited. Of two changes queued on the same
  // revision, the first to be confirmed moves it, and the second then ends as superseded and
  // doesn't overwrite the newer rate.
  const changes = new RateChanges(shop.database, shop.clock, ({ base, code, price, date }) => {
    if (base !== revisionNow()) return { state: 'superseded' };
    if (switches.take(failing)) return { state: 'failed' };
    setRates(
      shop,
      code === 'USD'
        ? { dollar: price, dollarDate: date, dollarStale: false }
        : { yuan: price, yuanDate: date, yuanStale: false },
    );
    return { state: 'confirmed', revision: revisionNow() };
  });
  shop.atEnd(() => changes.close());

  router.api('GET', '/admin/currency', (request) => {
    accounts.requireAdministrator(request, 'admin_currency');
    return jsonAnswer(ratesJson(ratesOf(shop)), 200, uncached);
  });

  router.api('POST', '/admin/currency', async (request) => {
    accounts.requireAdministrator(request, 'admin_currency');
    const { id, revision, body } = await readAdminWrite(request);
    const change = readChange(id, revision, body);
    const known = changes.stateOf(id);
    // A repeated request skips this check, because its own change may have moved the revision
    // since; it then gets its present state again.
    if (!known && revision !== revisionNow()) throw new BadRequest(409, 'rates_changed');
    if (!changes.ask(change)) throw new BadRequest(409, 'request_given_up');
    return jsonAnswer({ request_id: id, state: changes.stateOf(id)?.state ?? 'queued' }, 202, uncached);
  });

  router.api('GET', '/admin/currency/requests/:request', (request) => {
    accounts.requireAdministrator(request, 'admin_currency');
    const id = request.params.request ?? '';
    const known = changes.stateOf(id);
    if (!known || known.state === 'unknown') {
      // The id is refused before the answer goes out, as the client is told that its request never
      // came.
      changes.refuse(id);
      throw new BadRequest(409, 'request_never_came');
    }
    // Rates that hold no more can prove nothing to who asks only now.
    const isPast = known.revision !== undefined && known.revision !== revisionNow();
    // A change confirmed at revision A is reported as superseded, without its revision, once
    // another change has led to B.
    const answer = isPast
      ? { state: 'superseded' }
      : { state: known.state, ...(known.revision && { committed_state_revision: known.revision }) };
    return jsonAnswer({ request_id: id, ...answer }, 200, uncached);
  });
}

/**
 * One currency per request: if dollar_price is present, the yuan members are ignored.
 */
function readChange(id: string, base: string, body: JsonObject): RateChange {
  const isDollar = body.dollar_price !== undefined;
  const price = isDollar ? body.dollar_price : body.yuan_price;
  const date = isDollar ? body.usd_effective_date : body.cny_effective_date;
  // Prices are whole numbers from 1 to 9,999,999,999; the type checks also narrow price and date
  // for the return below.
  const isRate =
    isInteger(price) &&
    price >= 1 &&
    price <= 9_999_999_999 &&
    typeof date === 'string' &&
    StoreRates.validDate(date);
  // The revision stands in the body as well as in the write's envelope, and the two must agree.
  if (!isRate || body.expected_state_revision !== base) throw new BadRequest(422, 'invalid_rate');
  return { id, base, code: isDollar ? 'USD' : 'CNY', price, date };
}
