import type { JsonObject, JsonValue } from '../../base/json.ts';

/** The account's way to the checkout of the shop. */
export type CheckoutRequest = (
  method: string,
  path: string,
  options?: { body?: JsonValue },
) => Promise<JsonObject>;
