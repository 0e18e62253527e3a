import { ZvToast } from '../../design/toasts/toast.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { StoreLink } from '../../domain/store-link.ts';

/** Reads a product's QR code with the camera; nothing when the shopper leaves it. This version can't yet, and says so. */
export async function scanProductQr(context: ViewContext): Promise<StoreLink | undefined> {
  ZvToast.show(context, 'اسکن کد QR هنوز فعال نیست.', { key: 'product-qr' });
  return undefined;
}
