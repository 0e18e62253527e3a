import { type JsonObject, objectList } from '../../base/json.ts';

/** From the large to the small, as an address in Iran is written. */
const iranianOrder = ['country', 'state', 'city', 'address_1', 'address_2', 'postcode'];

/** The fields that the shop asks for, in the order in which an address of this country is entered. */
export function orderedAddressFields(fields: unknown, country: string): JsonObject[] {
  const all = objectList(fields);
  if (country !== 'IR') return all;
  const rankOf = ({ key }: JsonObject) => {
    const place = iranianOrder.indexOf(String(key));
    return place < 0 ? iranianOrder.length : place;
  };
  return all.toSorted((a, b) => rankOf(a) - rankOf(b));
}
