import { buildSettings } from '../../base/build-settings.ts';
import { Uri } from '../../base/uri.ts';
import type { Product } from '../../domain/product.ts';

/** The short link of a product, as its QR code carries it: by its item code where that is a number. */
export function productQrLink(product: Product): Uri {
  const sku = product.sku.trim();
  return Uri.https(buildSettings.qrHost, /^[0-9]{1,32}$/.test(sku) ? `/p/${sku}` : `/w/${product.id}`);
}
