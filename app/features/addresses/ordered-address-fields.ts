import { type JsonObject, objectList } from '../../base/json.ts';
import { knownAddressField } from './known-address-fields.ts';

/** Sorts the fields of the shop's schema as an address of this country is entered. */
export function orderedAddressFields(fields: unknown, country: string): JsonObject[] {
  const all = objectList(fields);
  if (country !== 'IR') return all;
  const placeOf = ({ key }: JsonObject) =>
    knownAddressField(String(key))?.iranianPlace ?? Number.MAX_SAFE_INTEGER;
  return all.toSorted((a, b) => placeOf(a) - placeOf(b));
}
