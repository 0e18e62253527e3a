import type { JsonObject, JsonValue } from '../../base/json.ts';

/** Sends an authenticated request to the shop's checkout. */
export type CheckoutRequest = (
  method: string,
  path: string,
  options?: { body?: JsonValue },
) => Promise<JsonObject>;
