import type { PageContext } from '../../../app-state/page-context.ts';
import { closePages } from '../../keyboard/view/close-pages.ts';
import { paymentName } from '../../links/page-paths.ts';
import type { Order } from '../../orders/order.ts';

/**
 * Opens the payment page of an order, or comes back to the one that is open. Ends when the shopper has left it; the
 * shop then knows what came of it.
 */
export async function payOrder(
  { stack, pages }: Pick<PageContext, 'stack' | 'pages'>,
  order: Order,
): Promise<void> {
  const open = stack.routes.find(({ name }) => name === paymentName(order.id));
  if (open) closePages(stack, open);
  else await pages.open({ kind: 'payment', order }).result;
}
