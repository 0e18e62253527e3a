/*
 * Checks a partial address update field by field against the schema of its section, then merges it
 * over what the profile holds. The result has just the sections that were sent, and storing it is
 * left to the caller. Any bad field throws before something is returned, so an update is taken
 * whole or not at all.
 */
import { isJsonObject, type JsonObject, objectMap } from '../../app/base/json.ts';
import { AddressLocation } from '../../app/features/addresses/address-location.ts';
import { BadRequest } from '../http/shop-request.ts';
import { profileSchema } from './address-schema.ts';

const addressSections = ['billing', 'shipping'] as const;

/** What every profile says about the fields of its addresses. */
export const profileAddressSchema: JsonObject = {
  address_schema: { billing: profileSchema('billing'), shipping: profileSchema('shipping') },
};

/**
 * Applies a partial update to the addresses of a profile, or refuses it with the code by which clients know that
 * nothing was stored. Texts stay as they were sent, since clients compare them.
 */
export function changedAddresses(profile: JsonObject, changes: JsonObject): JsonObject {
  const changed: JsonObject = {};
  for (const section of addressSections) {
    if (changes[section] === undefined) continue;
    const schema = profileSchema(section);
    const fields = objectMap(changes[section]);
    // A state sent alone is checked against the stored country; one sent with a new country,
    // against the new one.
    const country = fields.country ?? objectMap(profile[section]).country ?? '';
    for (const [key, value] of Object.entries(fields)) {
      const field = schema.find((known) => known.key === key);
      if (!field) throw new BadRequest(422, 'unsupported_address_field');
      if (typeof value !== 'string' || value.length > Number(field.max_length ?? 100)) {
        throw new BadRequest(422, key === 'country' ? 'invalid_country' : 'invalid_address');
      }
      // A field's own options come before those by country. Where neither gives a list, any text
      // within the length passes.
      const options = field.options ?? objectMap(field.options_by_country)[String(country)];
      const isKnown = !Array.isArray(options) || options.some((one) => objectMap(one).value === value);
      // Empty text is let through even for a field with options, so that a client can clear it.
      if (value !== '' && !isKnown) {
        throw new BadRequest(422, key === 'country' ? 'invalid_country' : 'invalid_address');
      }
    }
    changed[section] = { ...objectMap(profile[section]), ...fields };
  }
  if (changes.address_locations !== undefined) {
    const points = objectMap(changes.address_locations);
    // Null counts as a point: merged below, it replaces the stored location of that section.
    const isPoint = (point: unknown) => point === null || AddressLocation.fromJson(point) !== undefined;
    const isKnown = Object.keys(points).every((section) =>
      addressSections.some((known) => known === section),
    );
    if (!isJsonObject(changes.address_locations) || !isKnown || !Object.values(points).every(isPoint)) {
      throw new BadRequest(422, 'invalid_address_location');
    }
    changed.address_locations = { ...objectMap(profile.address_locations), ...points };
  }
  return changed;
}
