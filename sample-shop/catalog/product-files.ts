import { buildSettings } from '../../app/base/build-settings.ts';
import { readLook } from '../media/look.ts';
import { programs } from './sample-programs.ts';
import type { ShopProduct } from './shop-product.ts';
import { specialCases } from './special-cases.ts';

export interface ProductFile {
  readonly title: string;
  readonly url: string;
  /** Set for files that the shop itself serves. */
  readonly name?: string;
}

export const folder = '/wp-content/uploads/files/';

/** How the names of two special files end: the one is large, the other breaks off on its way. */
export const largeFile = '-board.zip';
export const breakingFile = '-case.step';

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
    ...(article.part === specialCases.downloads.part
      ? [
          own('فایل‌های ساخت برد (ZIP، ۲۰ مگابایت)', `${product.slug}${largeFile}`),
          own('مدل سه‌بعدی قاب (STEP)', `${product.slug}${breakingFile}`),
        ]
      : []),
    ...(readLook(article.look).kind === 'pcb'
      ? [{ title: 'مرجع برنامه‌نویسی در سایت آموزش', url: 'https://docs.reference.example/modules/' }]
      : []),
  ];
}

/** The product whose file has this name. */
export function ownerOfFile(products: readonly ShopProduct[], name: string): ShopProduct | undefined {
  return products.find((product) => productFiles(product).some((file) => file.name === name));
}
