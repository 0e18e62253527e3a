import type { AppState } from '../../../app-state/app-state.ts';
import type { Product } from '../../../domain/product.ts';
import type { OrderItem } from '../../orders/order-item.ts';
import type { ScanContext } from '../../qr-codes/view/product-qr-scanner.tsx';
import { canReadOrder } from '../exchange-permission.ts';
import { exchangeSource, orderLine, productLine } from '../exchange-source.ts';

/** Passes products to another phone, one of each. */
export async function sendProductLineExchange(
  context: ScanContext,
  hub: AppState,
  products: readonly Product[],
): Promise<void> {
  const lines = products.map((product) => productLine(product, 1));
  await present(context, hub, { source: exchangeSource('products', lines) });
}

/** Passes what is in the cart to another phone. */
export async function sendCartLineExchange(context: ScanContext, hub: AppState): Promise<void> {
  const lines = [...hub.cartLines.values()].map(({ product, quantity }) => productLine(product, quantity));
  await present(context, hub, { source: exchangeSource('products', lines), fromCart: true });
}

/** Passes the items of an order to another phone, as long as the session lasts that has loaded it. */
export async function sendOrderLineExchange(
  context: ScanContext,
  hub: AppState,
  items: readonly OrderItem[],
  owner: string,
): Promise<void> {
  if (!canReadOrder(hub.auth, owner)) return;
  const lines = items.map((item) => orderLine(hub, item));
  await present(context, hub, { source: exchangeSource('order', lines) });
}

/** Takes a list from another phone, to look at. */
export async function receiveLineExchange(context: ScanContext, hub: AppState): Promise<void> {
  await present(context, hub);
}

/** The code of the exchange comes with the first one. */
const present: typeof import('./present-line-exchange.tsx').presentLineExchange = async (...exchange) =>
  (await import('./present-line-exchange.tsx')).presentLineExchange(...exchange);
