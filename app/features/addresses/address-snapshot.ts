import { ArgumentError, FormatError } from '../../base/errors.ts';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { AddressLocation } from './address-location.ts';

/** The key under which a snapshot holds the address's point on the map, or null for none. */
export const locationKey = '@location';

/** Snapshot of an address section: its fields, and its point on the map under `locationKey`. */
export type AddressSnapshot = Readonly<JsonObject>;

export function copyJson(value: AddressSnapshot): JsonObject {
  return JSON.parse(JSON.stringify(value)) as JsonObject;
}

/** Snapshot of what the shop says of a section. */
export function shopSnapshot(
  values: Readonly<JsonObject>,
  location: AddressLocation | undefined,
): AddressSnapshot {
  const point = location?.toJson() ?? null;
  const isSound = point === null || AddressLocation.fromJson(copyJson(point)) !== undefined;
  if (Object.hasOwn(values, locationKey) || !isSound) {
    throw new ArgumentError('Invalid canonical address snapshot');
  }
  return { ...copyJson(values), [locationKey]: point };
}

/** Validates a persisted snapshot; fails when its point is none. */
export function storedSnapshot(snapshot: AddressSnapshot): AddressSnapshot {
  const point = snapshot[locationKey];
  if (point === undefined || (point !== null && !AddressLocation.fromJson(point))) {
    throw new FormatError('Invalid persisted address pin');
  }
  return copyJson(snapshot);
}

/** The fields without the point. */
export function plainFields(snapshot: AddressSnapshot): JsonObject {
  const { [locationKey]: _, ...fields } = copyJson(snapshot);
  return fields;
}

/** Compares one field. Missing and null differ. */
export function sameField(a: AddressSnapshot, b: AddressSnapshot, key: string): boolean {
  return Object.hasOwn(a, key) === Object.hasOwn(b, key) && sameJson(a[key], b[key]);
}

/** Copies one field from `source` into a copy of `target`, or removes it there. */
export function withField(target: AddressSnapshot, source: AddressSnapshot, key: string): AddressSnapshot {
  if (Object.hasOwn(source, key)) return { ...target, [key]: source[key] as JsonValue };
  const { [key]: _, ...rest } = target;
  return rest;
}
