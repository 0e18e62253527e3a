import { showNotAvailable } from '../../design/toasts/show-not-available.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { StoreLink } from '../../domain/store-link.ts';

/** Reads a product's QR code with the camera; nothing when the shopper leaves it. */
export async function scanProductQr(context: ViewContext): Promise<StoreLink | undefined> {
  showNotAvailable(context, 'اسکن کد QR');
  return undefined;
}
