/*
 * Gathers the sections into one ordered list, from which the showcase makes its tabs and finds the
 * view to show. Importing it loads the modules of all sections, so their top-level code runs at
 * once, while a view runs only when it is rendered.
 */
import { BlocksSection } from './blocks-section.tsx';
import { ButtonsSection } from './buttons-section.tsx';
import { CategoriesSection } from './categories-section.tsx';
import { ChoicesSection } from './choices-section.tsx';
import { ColorsSection } from './colors-section.tsx';
import { FieldsSection } from './fields-section.tsx';
import { IconsSection } from './icons-section.tsx';
import { ListsSection } from './lists-section.tsx';
import { LoadingSection } from './loading-section.tsx';
import { MissingPhotosSection } from './missing-photos-section.tsx';
import { NavigationSection } from './navigation-section.tsx';
import { ObjectsSection } from './objects-section.tsx';
import { PhotosSection } from './photos-section.tsx';
import { ProductPageSection } from './product-page-section.tsx';
import { ProductsSection } from './products-section.tsx';
import { PurchaseSection } from './purchase-section.tsx';
import type { GallerySection } from './section.tsx';
import { TextSection } from './text-section.tsx';
import { TilesSection } from './tiles-section.tsx';
import { ToastsSection } from './toasts-section.tsx';

/**
 * The order here is the order of the tabs, and the first entry opens when the address names no
 * section. Ids must be unique, because the lookup takes the first match. They also appear in the
 * address: after `id: 'lists'` is renamed, an address with `section=lists` matches nothing and the
 * content stays empty. `view` holds the component itself, not an element, so it is mounted when
 * its tab is chosen.
 */
export const sections: readonly GallerySection[] = [
  { id: 'buttons', title: 'دکمه‌ها', view: ButtonsSection },
  { id: 'fields', title: 'ورودی‌ها', view: FieldsSection },
  { id: 'choices', title: 'انتخاب‌ها', view: ChoicesSection },
  { id: 'lists', title: 'فهرست و کارت', view: ListsSection },
  { id: 'navigation', title: 'راهبری', view: NavigationSection },
  { id: 'blocks', title: 'بلوک‌ها', view: BlocksSection },
  { id: 'loading', title: 'بارگذاری', view: LoadingSection },
  { id: 'products', title: 'کالا', view: ProductsSection },
  { id: 'purchase', title: 'خرید', view: PurchaseSection },
  { id: 'product-page', title: 'صفحهٔ کالا', view: ProductPageSection },
  { id: 'tiles', title: 'کاشی‌ها', view: TilesSection },
  { id: 'objects', title: 'گزینه‌ها', view: ObjectsSection },
  { id: 'toasts', title: 'پیام‌ها', view: ToastsSection },
  { id: 'photos', title: 'عکس', view: PhotosSection },
  { id: 'missing-photos', title: 'نبود عکس', view: MissingPhotosSection },
  { id: 'categories', title: 'دسته‌ها', view: CategoriesSection },
  { id: 'text', title: 'متن', view: TextSection },
  { id: 'colors', title: 'رنگ‌ها', view: ColorsSection },
  { id: 'icons', title: 'آیکن‌ها', view: IconsSection },
];
