import { useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { AddressMapConfig } from '../address-map-config.ts';
import { AddressesScreen } from './addresses-screen.tsx';
import { SavedAddressesScreen } from './saved-addresses-screen.tsx';

/** The address book, or the form for billing and shipping where the shop has no book. */
export function AccountAddresses({ section }: { section: 'billing' | 'shipping' }) {
  const hub = useAppState();
  // A page does not change under the shopper's hands when the shop changes its mind.
  const [shop] = useState(() => ({
    hasBook: hub.capability('native_saved_addresses'),
    locations: hub.capability('native_address_locations'),
    map: hub.bootstrap.address_map,
    addressMap: AddressMapConfig.fromJson(hub.bootstrap.address_map),
  }));
  if (shop.hasBook) return <SavedAddressesScreen addressMap={shop.addressMap} selecting={false} />;
  return <AddressesScreen addressMap={shop.map} section={section} locations={shop.locations} />;
}
