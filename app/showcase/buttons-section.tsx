/*
 * Shows the buttons in their variants and states: plain, with an icon, disabled, dangerous, as
 * wide as their place, and as icons alone. Nearly all of it is fixed by props. The one piece of
 * state belongs to the heart, which each press turns on or off.
 */
import { useState } from 'react';
import { Button } from '../toolkit/controls/button.tsx';
import { IconButton } from '../toolkit/controls/icon-button.tsx';
import { Specimen } from './section.tsx';

/**
 * The plain and the disabled row both run through this list, so a variant added here appears in
 * both. `as const` keeps the names as literal types, which `variant` can be checked against; they
 * also serve as keys and must differ from one another.
 */
const variants = ['primary', 'filled', 'tonal', 'outlined', 'text'] as const;

export function ButtonsSection() {
  // Icon, label and `data-selected` of the heart follow this together. While it is false,
  // `data-selected` is given `undefined`, because React would write a `false` into a data
  // attribute as the text "false" and the attribute would be there all the same.
  const [liked, setLiked] = useState(false);
  return (
    <>
      <Specimen title="ساده" row>
        {variants.map((variant) => (
          <Button key={variant} variant={variant}>
            نمایش محصولات
          </Button>
        ))}
      </Specimen>
      <Specimen title="با آیکن" row>
        <Button variant="primary" icon="add_shopping_cart">
          افزودن به سبد
        </Button>
        <Button variant="tonal" icon="refresh">
          تلاش دوباره
        </Button>
        <Button variant="outlined" icon="call">
          تماس
        </Button>
        <Button variant="text" icon="arrow_forward" iconAt="end">
          ادامه
        </Button>
      </Specimen>
      <Specimen title="غیرفعال" row>
        {variants.map((variant) => (
          <Button key={variant} variant={variant} disabled>
            ذخیره
          </Button>
        ))}
      </Specimen>
      <Specimen title="بازگشت‌ناپذیر" row>
        <Button danger>حذف حساب</Button>
        <Button danger variant="outlined">
          خروج از همهٔ دستگاه‌ها
        </Button>
        <Button danger variant="text">
          حذف
        </Button>
      </Specimen>
      <Specimen title="تمام‌عرض، با متن بلند">
        <Button wide variant="primary">
          ورود به فروشگاه
        </Button>
        <Button wide variant="outlined">
          ذخیرهٔ نشانی صورت‌حساب و ادامه با همین نشانی برای ارسال سفارش
        </Button>
      </Specimen>
      <Specimen title="آیکن" row>
        <IconButton icon="search" label="جستجو" />
        <IconButton
          icon={liked ? 'favorite-fill' : 'favorite'}
          label={liked ? 'حذف از علاقه‌ها' : 'افزودن به علاقه‌ها'}
          data-selected={liked || undefined}
          data-repeats
          onClick={() => setLiked(!liked)}
        />
        <IconButton icon="refresh" label="تازه‌سازی" variant="tonal" />
        <IconButton icon="add" label="افزودن" variant="filled" />
        <IconButton icon="search" label="جستجو" disabled />
        <IconButton icon="add" label="افزودن" variant="filled" disabled />
      </Specimen>
    </>
  );
}
