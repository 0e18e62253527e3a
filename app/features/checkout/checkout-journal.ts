import { isFilledObject, type JsonObject, objectMap, parseObject } from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import type { CheckoutChoices } from './checkout-choices.ts';
import { isRejection, type OrderOperation } from './order-operation.ts';

/** A write-ahead journal: the addresses, and an order from before it is sent until the shopper has followed it to its end. */
export interface CheckoutJournal
  extends Pick<
    CheckoutChoices,
    'billing' | 'shipping' | 'addressSelection' | 'addressLocations' | 'differentAddress'
  > {
  readonly operation: OrderOperation | undefined;
  readonly rejection: OrderOperation | undefined;
}

/** Where the checkout of an account keeps its journal. */
export function checkoutJournalKey(accountId: number): string {
  return `zelvora.checkout.${accountId}`;
}

/** A text that is no JSON will never heal: it counts as none. */
export function readCheckoutJournal(text: string | undefined): CheckoutJournal {
  const record = parseObject(text);
  // A former version kept orders whose business is done.
  const journal = record.order_settled === true ? {} : record;
  const operation = isFilledObject(journal.operation) ? Object.freeze(journal.operation) : undefined;
  const isRejected = operation !== undefined && isRejection(operation, journal.rejection);
  return {
    billing: objectMap(journal.billing),
    shipping: objectMap(journal.shipping),
    addressSelection: objectMap(journal.address_selection),
    addressLocations: objectMap(journal.address_locations),
    differentAddress: journal.different_address === true,
    operation,
    rejection: isRejected ? Object.freeze(objectMap(journal.rejection)) : undefined,
  };
}

export function writeCheckoutJournal(journal: CheckoutJournal): string {
  const { addressSelection, addressLocations, operation, rejection } = journal;
  const record: JsonObject = {
    billing: journal.billing,
    shipping: journal.shipping,
    ...(isFilledObject(addressSelection) && { address_selection: addressSelection }),
    ...(isFilledObject(addressLocations) && { address_locations: addressLocations }),
    different_address: journal.differentAddress,
    ...(operation && { operation: { ...operation } }),
    ...(rejection && { rejection: { ...rejection } }),
  };
  return JSON.stringify(record);
}

/** Whether there is an order in the journal of an account. Fails when the phone can't tell now. */
export async function hasJournaledOrder(store: SecureStore, accountId: number): Promise<boolean> {
  return readCheckoutJournal(await store.read(checkoutJournalKey(accountId))).operation !== undefined;
}
