import { buildSettings } from '../../app/base/build-settings.ts';
import { readLook } from '../media/look.ts';
import { programs } from './sample-programs.ts';
import type { ShopProduct } from './shop-product.ts';

export interface ProductFile {
  readonly title: string;
  readonly url: string;
  /** Set for files that the shop itself serves. */
  readonly name?: string;
}

export const folder = '/wp-content/uploads/files/';

/** Data sheets, sample programs and references that belong to a product. */
export function productFiles(product: ShopProduct): ProductFile[] {
  const { article } = product;
  if (!article.files) return [];
  const own = (title: string, name: string) => ({
    title,
    name,
    url: `https://${buildSettings.storeHost}${folder}${name}`,
  });
  return [
    own('برگهٔ مشخصات فنی (PDF)', `${product.slug}.pdf`),
    ...(programs[article.code ?? ''] ? [own('نمونه‌برنامه و شماتیک (ZIP)', `${product.slug}.zip`)] : []),
    ...(readLook(article.look).kind === 'pcb'
      ? [{ title: 'مرجع برنامه‌نویسی در سایت آموزش', url: 'https://docs.reference.example/modules/' }]
      : []),
  ];
}

/** The product whose file has this name. */
export function ownerOfFile(products: readonly ShopProduct[], name: string): ShopProduct | undefined {
  return products.find((product) => productFiles(product).some((file) => file.name === name));
}
