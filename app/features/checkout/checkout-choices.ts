import { type JsonObject, type JsonValue, objectList, objectMap, textForm } from '../../base/json.ts';
import { isFilled } from './order-operation.ts';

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
  /** Points belong to the order at all. */
  readonly addressLocationsEnabled: boolean;
}

/** What a shopper chooses anew. */
export type NewChoices = Partial<Omit<CheckoutChoices, 'addressLocationsEnabled'>>;

const personKeys: readonly string[] = ['first_name', 'last_name', 'company', 'phone', 'email'];

export function noChoices(addressLocationsEnabled: boolean): CheckoutChoices {
  return {
    billing: {},
    shipping: {},
    addressLocations: {},
    addressSelection: {},
    shippingMethods: new Map(),
    coupons: [],
    paymentMethod: '',
    customerNote: '',
    differentAddress: false,
    addressLocationsEnabled,
  };
}

/** What the account knows of its addresses fills the gaps that the shopper has left. */
export function withProfile(choices: CheckoutChoices, reply: JsonObject): NewChoices {
  const { billing, shipping, addressLocations, addressLocationsEnabled } = choices;
  const profile = objectMap(reply.profile);
  const points = objectMap(reply.address_locations ?? profile.address_locations);
  return {
    billing: { ...objectMap(profile.billing), ...billing },
    shipping: { ...objectMap(profile.shipping), ...shipping },
    ...(addressLocationsEnabled && { addressLocations: { ...points, ...addressLocations } }),
  };
}

/** What the shop is asked, for its offer. */
export function quoteRequest(choices: CheckoutChoices, revision: JsonValue | undefined): JsonObject {
  const { addressSelection, addressLocations } = choices;
  const isSaved = (role: string) => Object.hasOwn(addressSelection, role);
  const points = pick(addressLocations, (role) => !isSaved(role));
  const fieldsOf = (role: 'billing' | 'shipping') =>
    pick(choices[role], (key) => !isSaved(role) || personKeys.includes(key));
  return {
    cart_revision: revision ?? null,
    billing: fieldsOf('billing'),
    shipping: fieldsOf('shipping'),
    ...(isFilled(addressSelection) && { address_selection: addressSelection }),
    ...(choices.addressLocationsEnabled && isFilled(points) && { address_locations: points }),
    ship_to_different_address: choices.differentAddress,
    shipping_methods: Object.fromEntries(choices.shippingMethods),
    payment_method: choices.paymentMethod,
    coupons: [...choices.coupons],
    customer_note: choices.customerNote,
  };
}

/** All choices that the price depends on, as a text to compare. */
export function pricedChoices(choices: CheckoutChoices): string {
  const { billing, shipping, addressSelection, differentAddress, shippingMethods, paymentMethod, coupons } =
    choices;
  const placeOf = (fields: JsonObject) => pick(fields, (key) => !personKeys.includes(key));
  return JSON.stringify([
    placeOf(billing),
    differentAddress && placeOf(shipping),
    addressSelection,
    [...shippingMethods].sort(),
    paymentMethod,
    [...coupons].sort(),
  ]);
}

/** What the phone keeps of the addresses. */
export function addressRecord(choices: CheckoutChoices): JsonObject {
  const { billing, shipping, addressSelection, addressLocations, differentAddress } = choices;
  const hasPoints = choices.addressLocationsEnabled && isFilled(addressLocations);
  return {
    billing,
    shipping,
    ...(isFilled(addressSelection) && { address_selection: addressSelection }),
    ...(hasPoints && { address_locations: addressLocations }),
    different_address: differentAddress,
  };
}

/** Reads what `addressRecord` has written. */
export function keptAddresses(journal: JsonObject) {
  return {
    billing: objectMap(journal.billing),
    shipping: objectMap(journal.shipping),
    addressSelection: objectMap(journal.address_selection),
    addressLocations: objectMap(journal.address_locations),
    differentAddress: journal.different_address === true,
  };
}

/** What the phone keeps of the choices that belong to this one order. */
export function orderRecord({ customerNote, shippingMethods, paymentMethod }: CheckoutChoices): JsonObject {
  return {
    ...(customerNote !== '' && { customer_note: customerNote }),
    ...(shippingMethods.size > 0 && { shipping_methods: Object.fromEntries(shippingMethods) }),
    ...(paymentMethod !== '' && { payment_method: paymentMethod }),
  };
}

/** Reads what `orderRecord` has written. */
export function keptOrder(journal: JsonObject) {
  const rates = Object.entries(objectMap(journal.shipping_methods));
  return {
    customerNote: textForm(journal.customer_note),
    shippingMethods: new Map(rates.map(([id, rate]) => [id, textForm(rate)])),
    paymentMethod: textForm(journal.payment_method),
  };
}

/** The shop has ways of its own to write a code. */
export function isSameCode(one: string, other: string): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase();
}

/** The codes that the shop applies now, with what the shopper has changed since it applied those `before`. */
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
  snapshot: JsonObject,
  chosen: ReadonlyMap<string, string>,
): ReadonlyMap<string, string> {
  return new Map(
    objectList(snapshot.shipping_packages).flatMap(
      ({ package_id: id, rates, selected_rate_id: proposed }) => {
        const wanted = chosen.get(textForm(id)) ?? textForm(proposed);
        const isOffered = objectList(rates).some((rate) => textForm(rate.id) === wanted);
        return isOffered ? [[textForm(id), wanted] as const] : [];
      },
    ),
  );
}

function pick(fields: JsonObject, isWanted: (key: string) => boolean): JsonObject {
  return Object.fromEntries(Object.entries(fields).filter(([key]) => isWanted(key)));
}
