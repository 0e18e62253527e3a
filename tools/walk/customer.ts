/*
 * Looks through what a returning customer finds in the account, from orders and messages to
 * requests, rates and addresses. All steps share one page, so each has to leave it where the next
 * label can be found, which is why opens are followed by steps back. The helper requests hands the
 * page back for what follows, while addresses does not and therefore comes last.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Walker } from './walker.ts';

/** Somebody who has bought before looks after the account. */
export async function customer(walker: Walker): Promise<void> {
  await walker.enter();
  await walker.signIn('09120000001', 'سارا احمدی', 'sign-in');
  await walker.shoot('signed-in');
  await walker.open(/^سفارش‌های من/, 'orders');
  await walker.open(/^سفارش [0-9]/, 'order');
  await walker.back(2);
  await walker.open(/^اعلان‌های من/, 'notifications');
  await walker.back();
  await walker.open(/^نشست‌ها/, 'devices');
  await walker.back();
  await walker.open(/^پیام‌های پشتیبانی/, 'messages');
  // Only on a slow machine is she still there when the staff answers.
  await walker.whileMoving(
    'an answer pushes up what was said, and its conversation comes first',
    async () => {
      await walker.open(/ESP32-S3 با نمایشگر/, 'conversation');
      await walker.back();
      await walker.open('پیام تازه', 'new-conversation');
      await walker.back(2);
    },
  );
  await requests(walker);
  await walker.open(/^درباره و تماس با ما/, 'contact');
  await walker.page.getByRole('tab', { name: 'درباره ما' }).tap();
  await walker.rest(800);
  await walker.shoot('about');
  await walker.back();
  await walker.follow('#store-rates');
  await walker.shoot('rates');
  await walker.back();
  await walker.tab('حساب من');
  await addresses(walker);
}

async function requests(walker: Walker): Promise<void> {
  await walker.open(/^ساخت برد PCB/, 'board-request');
  await walker.open('ادامه', 'board-file');
  // The file must be written and at hand before the button that chooses one is pressed. Only its
  // name is that of an archive; its content is the word «board».
  const file = join(walker.host.folder.temporary, 'Thermostat-Gerber.zip');
  writeFileSync(file, 'board');
  walker.host.phone.filesAtHand.push(file);
  await walker.open('انتخاب فایل', 'board-file-chosen');
  await walker.open('ادامه', 'board-review');
  await walker.open('تأیید و ثبت درخواست', 'board-faults');
  // Fewer steps than the five opens above: what counts is that the entry for parts is in reach
  // again.
  await walker.back(3);
  await walker.open(/^تأمین قطعات/, 'parts-request');
  await walker.back();
  await walker.open(/^درخواست‌های من/, 'requests');
  await walker.back();
}

/**
 * Starts from the account tab and ends on the map, so a step added after it would begin there.
 */
async function addresses(walker: Walker): Promise<void> {
  await walker.press(/^مشخصات من/);
  await walker.open('نشانی‌های من', 'addresses');
  await walker.open(/^خانه ، تهران/, 'address');
  await walker.open('تغییر نقطه', 'address-on-the-map', 2500);
}
