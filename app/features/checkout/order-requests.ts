import { type JsonObject, textForm } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { neverArrived } from '../../data/shop-failures.ts';
import type { CheckoutRequest } from './checkout-request.ts';
import { isFilled, type OrderOperation } from './order-operation.ts';

/** With these the shop refuses an order. */
export const orderRefusals: readonly number[] = [400, 409, 422];

/** Asks the shop what has become of an order. */
export async function askOrderOutcome(
  request: CheckoutRequest,
  { operation_id: id }: OrderOperation,
): Promise<JsonObject> {
  const isKnown = /^[a-f0-9-]{36}$/.test(textForm(id));
  if (!isKnown) throw new AuthFailure(400, 'شناسه پیگیری سفارش معتبر نیست.');
  return request('GET', `/checkout/operations/${textForm(id)}`);
}

/** Sends an order, and gives its outcome. */
export async function sendOrder(request: CheckoutRequest, operation: OrderOperation): Promise<JsonObject> {
  try {
    return await request('POST', '/checkout', { body: { ...operation } });
  } catch (error) {
    if (!isPlainRefusal(error)) throw error;
    return askOrderOutcome(request, operation).catch((failure: unknown) => {
      // What it has refused and does not know will never be an order. Without this end nothing else could be ordered.
      if (!neverArrived(failure)) throw error;
      const { operation_id = null } = operation;
      return { ...error.body, message: error.message, operation_id, operation_status: 'rejected' };
    });
  }
}

/** Some shops refuse an order without naming it. What the application itself refuses has no body. */
function isPlainRefusal(error: unknown): error is AuthFailure {
  const isAnswer =
    error instanceof AuthFailure && orderRefusals.includes(error.status) && isFilled(error.body);
  return isAnswer && error.body.operation_id === undefined;
}
