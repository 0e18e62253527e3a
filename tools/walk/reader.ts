import type { Walker } from './walker.ts';

/** Somebody who builds things reads all that the shop tells of a board. */
export async function reader(walker: Walker): Promise<void> {
  await walker.enter();
  await walker.openProduct('UNO-R3-SMD');
  await photos(walker);
  await walker.scrollTo(walker.page.getByRole('heading', { name: 'راه‌اندازی' }));
  await walker.shoot('description');
  await walker.scrollTo(walker.page.getByRole('heading', { name: 'پین‌آوت برد' }));
  await walker.shoot('pinout');
  await walker.open(/^برگهٔ مشخصات فنی/, 'downloads', 2000);
  await walker.back(2);
  await missingPins(walker);
}

/** From a product's page and back. */
async function photos(walker: Walker): Promise<void> {
  await walker.open('تصویر 1 از 2؛ بزرگ‌نمایی', 'gallery', 2000);
  await walker.press('بزرگ‌نمایی');
  await walker.open('نمایش نقشهٔ پین‌ها', 'pins-over-a-photo');
  await walker.press('گزارش اشکال تصویر');
  await walker.page.getByLabel('توضیح اشکال').fill('جای پایه‌ها در عکس درست نیست.');
  await walker.shoot('photo-report');
  await walker.press('ارسال گزارش');
  await walker.press('بستن');
  await walker.press('بستن تصاویر');
}

/** The shop is asked for the pins of a board that nobody has written down. */
async function missingPins(walker: Walker): Promise<void> {
  await walker.openProduct('LEONARDO-R3');
  const ask = walker.page.getByRole('button', { name: 'درخواست تکمیل اطلاعات' });
  await walker.scrollTo(ask, 'center');
  await ask.tap();
  const taken = walker.page.getByText('درخواست شما ثبت شد.');
  await taken.waitFor();
  await walker.scrollTo(taken, 'center');
  await walker.shoot('missing-content');
}
