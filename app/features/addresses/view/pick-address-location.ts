import type { Pages } from '../../../app-state/pages.ts';
import { AddressLocation } from '../address-location.ts';
import type { AddressMapConfig } from '../address-map-config.ts';

/** Lets the shopper choose the point of an address on a map; nothing when they leave without. */
export async function pickAddressLocation(
  pages: Pages,
  addressMap: AddressMapConfig | undefined,
  initial: AddressLocation | undefined,
): Promise<AddressLocation | undefined> {
  const chosen = await pages.open({ kind: 'addressLocation', addressMap, initial }).result;
  return chosen instanceof AddressLocation ? chosen : undefined;
}
