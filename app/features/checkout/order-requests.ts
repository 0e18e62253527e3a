import { isFilledObject, type JsonObject, textForm } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { hasStatus, neverArrived } from '../../data/shop-failures.ts';
import type { CheckoutRequest } from './checkout-request.ts';
import { isRejection, type OrderOperation } from './order-operation.ts';

/** The shop has looked at an order and refused it. A shop that has lost its routes for a moment refuses none. */
export function isOrderRefusal(error: unknown): error is AuthFailure {
  return error instanceof AuthFailure && hasStatus(error, 400, 409, 422);
}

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
    // What the application itself refuses has no body.
    if (!isOrderRefusal(error) || !isFilledObject(error.body) || isRejection(operation, error.body))
      throw error;
    // Some shops refuse an order without saying that it is rejected for good. One that they do not know will never be
    // placed: without this end nothing else could be ordered.
    return askOrderOutcome(request, operation).catch((failure: unknown) => {
      if (!neverArrived(failure)) throw error;
      const { operation_id = null } = operation;
      return { ...error.body, message: error.message, operation_id, operation_status: 'rejected' };
    });
  }
}
