/*
 * Shows the building blocks of pages side by side: logo, section titles, raised surfaces, currency
 * flags and the empty state. It keeps no state, so each variant is fixed by its props, such as a
 * title with and without an action, or a surface that is selected and one that is not. The longer
 * section title shows how text and action share a line.
 */
import { CurrencyFlag } from '../design/currency-flag.tsx';
import { ZvEmpty } from '../design/empty.tsx';
import { ZvRaisedSurface, ZvSectionTitle } from '../design/layout.tsx';
import { ZvLogo } from '../design/logo.tsx';
import { Specimen } from './section.tsx';

/**
 * Stands in for handlers that the blocks are given, so that their buttons are drawn but pressing
 * them changes nothing.
 */
const nothing = () => undefined;

export function BlocksSection() {
  return (
    <>
      <Specimen title="نشان فروشگاه" row>
        <ZvLogo width={160} />
        <ZvLogo width={48} mark />
      </Specimen>
      <Specimen title="سرآیند بخش">
        <ZvSectionTitle title="تازه‌های فروشگاه" actionLabel="مشاهده همه" onAction={nothing} />
        <ZvSectionTitle title="ماژول‌های ارتباطی و بردهای توسعه" actionLabel="مشاهده همه" onAction={nothing} />
        <ZvSectionTitle title="بدون دکمه" />
      </Specimen>
      <Specimen title="سطح برجسته" row>
        <ZvRaisedSurface style={{ padding: 16 }}>عادی</ZvRaisedSurface>
        <ZvRaisedSurface selected style={{ padding: 16 }}>
          انتخاب‌شده
        </ZvRaisedSurface>
      </Specimen>
      <Specimen title="پرچم ارز" row>
        <CurrencyFlag code="USD" />
        <CurrencyFlag code="CNY" />
      </Specimen>
      <Specimen title="حالت خالی">
        <ZvEmpty
          icon="favorite"
          title="هنوز کالایی ذخیره نکرده‌اید"
          message="با لمس قلب کنار هر کالا، آن را اینجا نگه دارید."
          actionLabel="مشاهده محصولات"
          onAction={nothing}
        />
      </Specimen>
    </>
  );
}
