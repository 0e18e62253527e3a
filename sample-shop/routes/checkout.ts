/*
 * Turns the requests of a signed-in account into calls on one shared `Checkouts` object, which
 * does the actual work. A client reads the snapshot, asks for a quote and then places the order
 * under an operation id that it chose itself. That id is the thread between placing and asking
 * later: whoever did not learn the outcome asks for it by the same id. Two switches let a test
 * shorten the quote or hide the outcome.
 */
import { textForm } from '../../app/base/json.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { Checkouts } from '../state/checkouts.ts';

const shortQuoteMs = 15_000;

/** From the cart of an account to its order. */
export function checkoutRoutes(shop: Shop): void {
  const { accounts, router, switches } = shop;
  const checkouts = new Checkouts(shop);
  switches.declare({
    checkout_short_offer: 'The offer of the checkout holds for 15 seconds only',
    checkout_outcome_open: 'An order is placed, but the answer does not say so yet',
  });
  shop.offer(() => ({ capabilities: { native_checkout: true } }));

  router.api('GET', '/checkout', (request) =>
    jsonAnswer(checkouts.snapshot(accounts.require(request).accountId)),
  );
  router.api('POST', '/checkout/quote', async (request) => {
    const { accountId } = accounts.require(request);
    // Without the switch `undefined` is passed, so the duration is left to `quote`.
    const lastsMs = switches.take('checkout_short_offer') ? shortQuoteMs : undefined;
    return jsonAnswer(checkouts.quote(accountId, await request.json(), lastsMs));
  });
  router.api('POST', '/checkout', async (request) => {
    const { accountId } = accounts.require(request);
    const body = await request.json();
    const operation = textForm(body.operation_id);
    // Exactly 36 lower-case hex digits and hyphens, the length of a written UUID. Checked before
    // `place`, so a malformed id starts nothing.
    if (!/^[a-f0-9-]{36}$/.test(operation)) throw new BadRequest(400, 'invalid_operation');
    const outcome = checkouts.place(accountId, operation, body);
    // Taken after `place` has run: the outcome exists already, and the client must find it through
    // the operations route.
    if (switches.take('checkout_outcome_open')) {
      return jsonAnswer({ operation_id: operation, operation_status: 'working' }, 202);
    }
    return jsonAnswer(outcome, outcome.operation_status === 'rejected' ? 409 : 200);
  });
  router.api('GET', '/checkout/operations/:operation', (request) => {
    const { accountId } = accounts.require(request);
    const outcome = checkouts.outcome(accountId, request.params.operation ?? '');
    if (!outcome) return refusal(404, 'operation_not_found', 'این سفارش به فروشگاه نرسیده است.');
    return jsonAnswer(outcome);
  });
}
