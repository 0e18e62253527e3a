import type { Pages } from '../../../app-state/pages.ts';
import { AddressLocation } from '../address-location.ts';
import type { AddressMapConfig } from '../address-map-config.ts';

/** Opens the map picker; gives nothing when the shopper leaves without a point. */
export async function pickAddressLocation(
  pages: Pages,
  addressMap: AddressMapConfig | undefined,
  initial: AddressLocation | undefined,
): Promise<AddressLocation | undefined> {
  const chosen = await pages.open({ kind: 'addressLocation', addressMap, initial }).result;
  return chosen instanceof AddressLocation ? chosen : undefined;
}
