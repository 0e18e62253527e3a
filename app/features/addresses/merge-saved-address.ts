import { sameJson } from '../../base/same-json.ts';
import type { AddressLocation } from './address-location.ts';
import { type SavedAddress, savedAddressKeys } from './saved-address.ts';

/** What an editor holds of an address. */
export interface EditedAddress {
  readonly values: Readonly<Record<string, string>>;
  readonly location: AddressLocation | undefined;
}

export interface MergedAddress extends EditedAddress {
  /** What was changed here and elsewhere, each to something else: "location", or the key of a text. */
  readonly conflicts: readonly string[];
}

/** Each text stands for itself, but a province means nothing without its country. */
const groups = savedAddressKeys
  .filter((key) => key !== 'state')
  .map((key) => (key === 'country' ? [key, 'state'] : [key]));

/**
 * Brings an edited address in line with what has become of it elsewhere since the editor was opened: what the
 * shopper left alone takes the new value, their own edits stay.
 */
export function mergeSavedAddress(
  opened: SavedAddress,
  edited: EditedAddress,
  newest: SavedAddress,
): MergedAddress {
  const [before, now] = [opened.values, newest.values];
  const values = { ...edited.values };
  const conflicts: string[] = [];
  for (const keys of groups) {
    const areSame = (a: Readonly<Record<string, string>>, b: Readonly<Record<string, string>>) =>
      keys.every((key) => (a[key] ?? '') === (b[key] ?? ''));
    if (areSame(values, before)) {
      for (const key of keys) values[key] = now[key] ?? '';
    } else if (!areSame(now, before)) {
      conflicts.push(...keys.filter((key) => (values[key] ?? '') !== (now[key] ?? '')));
    }
  }
  const [mine, old, current] = [edited.location, opened.location, newest.location];
  const isSame = (a: AddressLocation | undefined, b: AddressLocation | undefined) =>
    sameJson(a?.toJson(), b?.toJson());
  const isUntouched = isSame(mine, old);
  if (!isUntouched && !isSame(current, old) && !isSame(mine, current)) conflicts.push('location');
  return { values, location: isUntouched ? current : mine, conflicts };
}
