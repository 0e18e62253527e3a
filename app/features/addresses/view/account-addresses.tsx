import { useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { NotAvailablePage } from '../../../design/not-available-page.tsx';
import { AddressMapConfig } from '../address-map-config.ts';
import { SavedAddressesScreen } from './saved-addresses-screen.tsx';

/** The addresses of the account: a book of any number, or those for billing and shipping, as the shop has it. */
export function AccountAddresses({ section }: { section: 'billing' | 'shipping' }) {
  const hub = useAppState();
  // A page does not change under the shopper's hands when the shop changes its mind.
  const [hasBook] = useState(() => hub.capability('native_saved_addresses'));
  const [addressMap] = useState(() => AddressMapConfig.fromJson(hub.bootstrap.address_map));
  if (hasBook) return <SavedAddressesScreen addressMap={addressMap} selecting={false} />;
  return <NotAvailablePage title={`نشانی‌ها${section === 'billing' ? '' : ''}`} />;
}
