/**
 * Starts the finished application on a phone that knows only what its makers are told, and orders there as somebody new
 * does. What the application and its stand-in for a phone have agreed between themselves is missing here.
 */
import { chromium, type Locator } from 'playwright-core';
import { startSampleShop } from '../sample-shop/server.ts';
import { findChromium } from './chromium.ts';
import { StrangePhone } from './strange-phone/strange-phone.ts';

/** For each step; only a machine that does nothing else for us needs so long. */
const patienceMs = 120_000;

const { shop, port } = await startSampleShop({ products: 200 });
const browser = await chromium.launch({ executablePath: findChromium() });
const screen = { viewport: { width: 360, height: 780 }, hasTouch: true, isMobile: true, locale: 'fa-IR' };
const phone = new StrangePhone(browser, screen, port);
const page = await phone.open();
page.setDefaultTimeout(patienceMs);

const seen = (all: Locator): Locator => all.filter({ visible: true }).first();
const button = (name: string): Locator => seen(page.getByRole('button', { name, exact: true }));
const text = (words: string): Locator => seen(page.getByText(words));
const tab = (name: string): Locator => page.getByRole('navigation').getByText(name, { exact: true });

/** What has only just come takes no tap that orders: she taps again until she sees what she wanted. */
async function press(target: Locator, wanted: Locator): Promise<void> {
  await target.waitFor();
  while (!(await wanted.isVisible())) {
    await target.tap({ timeout: 1000 }).catch(() => undefined);
    await wanted.waitFor({ timeout: 3000 }).catch(() => undefined);
  }
}

const steps: Readonly<Record<string, () => Promise<unknown>>> = {
  'enters the store': () => press(button('رد کردن'), page.getByRole('navigation')),
  'puts a product into the cart': () => press(button('افزودن'), button('سبد خرید، 1')),
  'signs in with the code of a message': async () => {
    await press(tab('حساب من'), button('ورود به حساب کاربری'));
    await press(button('ورود به حساب کاربری'), page.getByLabel('شماره همراه'));
    await page.getByLabel('شماره همراه').fill('09120000001');
    await press(button('دریافت کد ورود'), page.getByLabel('رقم ۱ از ۶'));
    const [message] = shop.textMessages.last.values();
    await page.getByLabel('رقم ۱ از ۶').pressSequentially(message?.code ?? '');
    await press(button('تأیید و ورود'), text('سلام، سارا احمدی'));
  },
  orders: async () => {
    await press(tab('سبد خرید'), button('ادامه خرید'));
    await press(button('ادامه خرید'), button('ادامه'));
    await press(button('ادامه'), text('پرداخت اینترنتی'));
    await text('پرداخت اینترنتی').tap();
    await press(button('ادامه'), seen(page.getByRole('checkbox')));
    await seen(page.getByRole('checkbox')).tap();
    await press(button('ثبت سفارش'), button('پرداخت سفارش'));
  },
  'pays on the page of the bank': async () => {
    await press(button('پرداخت سفارش'), page.getByRole('heading', { name: 'پرداخت امن' }));
    while (!phone.bankPage || !phone.bankPlace) await page.waitForTimeout(50);
    await phone.bankPage.getByRole('button', { name: 'پرداخت', exact: true }).tap();
    await text('در حال آماده‌سازی').waitFor();
    while (phone.bankPlace) await page.waitForTimeout(50);
  },
};

for (const [name, step] of Object.entries(steps)) {
  const late = new Promise<never>((_, reject) =>
    setTimeout(reject, patienceMs, new Error('Nothing came of it')),
  );
  try {
    await Promise.race([step(), late]);
    console.log(`✓ She ${name}`);
  } catch (error) {
    console.log(`✗ She ${name}: ${error}`);
    console.log(await page.locator('body').innerText());
    process.exit(1);
  }
}
process.exit(0);
