import type { Walker } from './walker.ts';

/** One of the shop's own people corrects a rate, a title and a photo where they stand. */
export async function shopkeeper(walker: Walker): Promise<void> {
  const { page } = walker;
  await walker.enter();
  await walker.signIn('09120000003', 'مینا کریمی');
  await walker.follow('#store-rates');
  await hold(walker, 'ویرایش نرخ ارز');
  await walker.shoot('rate-editor');
  await page.getByLabel('نرخ هر واحد به تومان').fill('۱۳۲۰۰۰');
  await walker.open('بازبینی', 'rate-for-the-last-word', 800);
  await walker.open('ثبت تغییر', 'rate-under-way', 800);
  await page.getByRole('dialog').waitFor({ state: 'detached' }); // the shop has confirmed it
  await walker.back();
  await walker.openProduct('UNO-R3-SMD');
  await hold(walker, 'ویرایش عنوان کالا');
  await walker.shoot('title-editor');
  await walker.press('بستن');
  await photos(walker);
}

async function hold(walker: Walker, hint: string): Promise<void> {
  const value = walker.page.locator(`[aria-description="${hint}"]`).filter({ visible: true }).first();
  await value.click({ button: 'right' });
  await walker.seen('textbox').first().waitFor();
  await walker.rest(500);
}

/** From a product's page to how its photos are chosen and arranged. */
async function photos(walker: Walker): Promise<void> {
  // What lies on top stands last.
  const press = async (name: string | RegExp) => {
    await walker.seen('button', name).last().tap();
    await walker.rest();
  };
  await press(/^تصویر 1 از/);
  await press('گزینه‌های تصویر');
  await walker.page.getByRole('menuitem', { name: 'انتخاب به‌عنوان پیش‌فرض' }).tap();
  await walker.rest(1500);
  await walker.shoot('photo-manager');
  await press('ثبت تغییرها');
  await walker.shoot('photos-for-the-last-word');
  await press('بازگشت');
  await press('اولویت عکاسی');
  await walker.shoot('photo-priority');
}
