import { type JsonObject, parseObject } from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { bankTransferOf } from './bank-transfer.ts';
import { isFilled, isRejection } from './order-operation.ts';
import { PaymentNavigation } from './payment-navigation.ts';

/** Where the checkout of an account keeps its last order, until the shopper has found it in the list of orders. */
export function checkoutJournalKey(accountId: number): string {
  return `zelvora.checkout.${accountId}`;
}

/**
 * Whether the account has an order on its way: sent without an answer, or placed and not yet followed to the list of
 * orders. Fails when the phone can't tell now.
 */
export async function hasJournaledOrder(store: SecureStore, accountId: number): Promise<boolean> {
  return holdsOrder(await readJournal(store, accountId));
}

/** Whether that order still wants something of the shopper: its outcome is open, or it is to be paid. */
export async function hasUnsettledOrder(store: SecureStore, accountId: number): Promise<boolean> {
  const journal = await readJournal(store, accountId);
  return holdsOrder(journal) && journal.order_settled !== true;
}

/** What the shop has refused will never be an order. */
function holdsOrder({ operation, rejection }: JsonObject): boolean {
  return isFilled(operation) && !isRejection(operation, rejection);
}

/** Whether the payment of an order is left to the shopper. */
export function awaitsPayment(payment: Readonly<JsonObject>): boolean {
  return new PaymentNavigation(payment).supported || bankTransferOf(payment) !== undefined;
}

async function readJournal(store: SecureStore, accountId: number): Promise<JsonObject> {
  // What can't be read any more counts as no journal.
  return parseObject(await store.read(checkoutJournalKey(accountId)));
}
