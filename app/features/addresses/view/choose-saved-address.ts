import type { Pages } from '../../../app-state/pages.ts';
import type { AddressMapConfig } from '../address-map-config.ts';
import { SavedAddress } from '../saved-address.ts';

/** Opens the address book to choose from; gives nothing when the shopper leaves without an address. */
export async function chooseSavedAddress(
  pages: Pages,
  addressMap: AddressMapConfig | undefined,
): Promise<SavedAddress | undefined> {
  const chosen = await pages.open({ kind: 'addressChoice', addressMap }).result;
  return chosen instanceof SavedAddress ? chosen : undefined;
}
