import { isFilledObject, type JsonObject, type JsonValue } from '../../base/json.ts';
import type { ShippingPackage } from './checkout-offer.ts';

/** What a shopper chooses on the way to an order. */
export interface CheckoutChoices {
  /** The fields of the addresses by their keys. Those of the person stay in use when the address is a saved one. */
  readonly billing: JsonObject;
  readonly shipping: JsonObject;
  /** The point on the map by role; null for one that was taken away. */
  readonly addressLocations: JsonObject;
  /** Which address of the book was chosen for a role, and in which state it was seen. */
  readonly addressSelection: JsonObject;
  /** The chosen rate by package. */
  readonly shippingMethods: ReadonlyMap<string, string>;
  readonly coupons: readonly string[];
  readonly paymentMethod: string;
  readonly customerNote: string;
  readonly differentAddress: boolean;
}

const personKeys: readonly string[] = ['first_name', 'last_name', 'company', 'phone', 'email'];

/** What the shop is asked, for its offer. */
export function quoteRequest(
  choices: CheckoutChoices & { readonly addressLocationsEnabled: boolean },
  revision: JsonValue | undefined,
): JsonObject {
  const { addressSelection, addressLocations } = choices;
  const isSaved = (role: string) => Object.hasOwn(addressSelection, role);
  const points = pick(addressLocations, (role) => !isSaved(role));
  const fieldsOf = (role: 'billing' | 'shipping') =>
    pick(choices[role], (key) => !isSaved(role) || personKeys.includes(key));
  return {
    cart_revision: revision ?? null,
    billing: fieldsOf('billing'),
    shipping: fieldsOf('shipping'),
    ...(isFilledObject(addressSelection) && { address_selection: addressSelection }),
    ...(choices.addressLocationsEnabled && isFilledObject(points) && { address_locations: points }),
    ship_to_different_address: choices.differentAddress,
    shipping_methods: Object.fromEntries(choices.shippingMethods),
    payment_method: choices.paymentMethod,
    coupons: [...choices.coupons],
    customer_note: choices.customerNote,
  };
}

/** A three-way merge: the codes that the shop applies now, with the shopper's edits since it applied those `before`. */
export function mergedCoupons(
  applied: ReadonlySet<string>,
  before: ReadonlySet<string>,
  chosen: readonly string[],
): string[] {
  const kept = [...applied].filter((code) => chosen.includes(code) || !before.has(code));
  return [...new Set([...kept, ...chosen.filter((code) => !before.has(code))])];
}

/** The chosen rates that are still offered; where nothing was chosen, the shop's own proposal. */
export function offeredRates(
  packages: readonly ShippingPackage[],
  chosen: ReadonlyMap<string, string>,
): ReadonlyMap<string, string> {
  return new Map(
    packages.flatMap(({ id, rates, proposedRate }) => {
      const wanted = chosen.get(id) ?? proposedRate;
      return rates.some((rate) => rate.id === wanted) ? [[id, wanted] as const] : [];
    }),
  );
}

function pick(fields: JsonObject, isWanted: (key: string) => boolean): JsonObject {
  return Object.fromEntries(Object.entries(fields).filter(([key]) => isWanted(key)));
}
