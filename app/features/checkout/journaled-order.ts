import { isJsonObject } from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';

/** Where the checkout of an account keeps its last order, until the shopper has found it in the list of orders. */
export function checkoutJournalKey(accountId: number): string {
  return `zelvora.checkout.${accountId}`;
}

/**
 * Whether the account has an order on its way: sent without an answer, refused, or placed and not yet followed to
 * the list of orders. Fails when the phone can't tell now.
 */
export async function hasJournaledOrder(store: SecureStore, accountId: number): Promise<boolean> {
  const text = await store.read(checkoutJournalKey(accountId));
  try {
    const journal: unknown = JSON.parse(text ?? '{}');
    const operation = isJsonObject(journal) ? journal.operation : undefined;
    return isJsonObject(operation) && Object.keys(operation).length > 0;
  } catch {
    return false; // what can't be read any more counts as no journal
  }
}
