import type { Pages } from '../../../app-state/pages.ts';
import type { AddressMapConfig } from '../address-map-config.ts';
import { SavedAddress } from '../saved-address.ts';

/** Lets the shopper choose an address of the book, or add one; nothing when they leave without. */
export async function chooseSavedAddress(
  pages: Pages,
  addressMap: AddressMapConfig | undefined,
): Promise<SavedAddress | undefined> {
  const chosen = await pages.open({ kind: 'addressChoice', addressMap }).result;
  return chosen instanceof SavedAddress ? chosen : undefined;
}
