import type { AdminCapability } from '../../../data/session/native-account-access.ts';
import type { CurrencyCode } from '../currency-intent.ts';

/** What can be corrected where it is shown: the title of a product, or the rate of a currency. */
export interface ManagedValue {
  readonly productId?: number | undefined;
  readonly code?: CurrencyCode | undefined;
}

export function capabilityFor({ code }: ManagedValue): AdminCapability {
  return code === undefined ? 'admin_product_title' : 'admin_currency';
}
