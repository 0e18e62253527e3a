import type { Walker } from './walker.ts';

/** Somebody has signed in with Google before and by phone today, and makes one account of the two. */
export async function ownerOfTwo(walker: Walker): Promise<void> {
  const { page, host } = walker;
  await walker.enter();
  host.phone.googleChoices.push('nima@mail.example');
  await walker.tab('حساب من');
  await walker.press('ورود به حساب کاربری', 500);
  await walker.press('ادامه با Google', 0);
  await walker.greeted('نیما صادقی');
  await walker.press('تأیید شماره همراه', 1500);
  await page.getByRole('textbox', { name: 'شماره همراه' }).filter({ visible: true }).fill('09120000001');
  await walker.press('دریافت کد تأیید', 2500);
  await walker.open('تأیید و اتصال شماره', 'phone-of-another-account', 2500);
  await walker.open('ادغام حساب‌ها', 'merge-of-accounts', 2500);
  await walker.seen('checkbox').tap();
  await walker.shoot('merge-for-the-last-word');
  await walker.open('تأیید ادغام', 'accounts-merged', 2500);
}
