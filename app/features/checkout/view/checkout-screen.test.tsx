import { expect, onTestFinished, test } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import type { JsonObject } from '../../../base/json.ts';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { HastyFinger } from '../../../toolkit/gestures/test-finger.testing.ts';
import { listen } from '../../../toolkit/heard.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { judgeTaps } from '../../../toolkit/taps/judge-taps.ts';
import { SavedAddressRepository } from '../../addresses/saved-address-repository.ts';
import { Order } from '../../orders/order.ts';
import { CheckoutOffer } from '../checkout-offer.ts';
import { AddressStep } from './address-step.tsx';
import type { CheckoutScreenState } from './checkout-screen-state.ts';
import { OrderReceipt } from './order-outcome.tsx';
import '../../../design/theme/theme.css';

/** The checkout of a shopper who has never ordered before: one product, one address, and half a name. */
async function openCheckout() {
  const store = await openStore({ account: 'new' });
  const { hub, screen } = store;
  const book = new SavedAddressRepository(hub.auth, hub.platform.secureStore);
  const home = { label: 'خانه', country: 'IR', state: 'THR', city: 'تهران', address_1: 'خیابان گلستان' };
  const address = await book.save(await book.list(), undefined, { ...home, postcode: '1457893210' });
  if (address) await book.setDefault(await book.list(), address, 'billing');
  await store.goTo('سبد خرید');
  const product = hub.products.find(({ purchasable }) => purchasable);
  if (product) hub.setQuantity(product, 1);
  const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
  await press('ادامه خرید');
  await expect.element(screen.getByRole('button', { name: /^خانه/ })).toBeVisible();
  return { ...store, press };
}

test('a first order, from the name to the payment, with an answer that gets lost on the way', async () => {
  const { screen, stack, hub, host, press } = await openCheckout();
  await press('ادامه');
  await expect.element(screen.getByText('نام خانوادگی را وارد کنید.')).toBeVisible();
  await expect.element(screen.getByLabelText('نام خانوادگی *')).toHaveFocus();
  await userEvent.keyboard('احمدی');
  await press('ادامه');

  await screen.getByRole('radio', { name: 'پرداخت اینترنتی' }).click();
  await screen.getByLabelText('کد تخفیف').fill('salam10');
  const heard = listen();
  await press('اعمال کد');
  await expect.element(screen.getByRole('button', { name: 'حذف کد SALAM10' })).toBeInViewport({ ratio: 1 });
  await expect.poll(() => heard).toContain('این کد برای این سفارش پذیرفته شد.');
  // At the end of the step the shopper still reads why there is no way on.
  await screen.getByLabelText('کد تخفیف').click();
  await host.network.setOnline(false);
  await press('ادامه');
  const failure = screen.getByText('دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.');
  await expect.element(failure).toBeInViewport();
  await host.network.setOnline(true);
  await press('ادامه');
  const order = screen.getByRole('button', { name: 'ثبت سفارش' });
  await expect.element(order).toBeDisabled();
  // One under the other, down to the sum beside the button.
  const review = order.element().closest('[data-kind=page]');
  const units = screen
    .getByText('تومان', { exact: true })
    .elements()
    .filter((unit) => review?.contains(unit));
  const edges = units.map(({ parentElement: unit }) => Math.round(unit?.getBoundingClientRect().left ?? 0));
  expect([...new Set(edges)]).toEqual([edges[0]]);
  await screen.getByRole('checkbox').click();
  await host.network.loseNextAnswer('/checkout');
  await order.click();
  // What has become of it is found out without her.
  await expect.element(screen.getByRole('heading', { name: 'پیگیری سفارش' })).toBeVisible();
  await expect.element(screen.getByText('در انتظار پرداخت')).toBeVisible();
  await expect.poll(() => hub.cartCount).toBe(0);

  // Who leaves it finds it again, also without a network at first.
  const leave = () => {
    if (stack.routes.length > 1) stack.maybePop();
    return stack.routes.length;
  };
  await expect.poll(leave).toBe(1); // the page stays as long as it asks the shop
  await host.network.setOnline(false);
  await press('پیگیری سفارش');
  await expect.element(screen.getByRole('button', { name: 'تلاش دوباره همین درخواست' })).toBeVisible();
  await host.network.setOnline(true);
  await expect.element(screen.getByText('در انتظار پرداخت')).toBeVisible();

  await press('پرداخت سفارش');
  const bank = page.frameLocator(page.getByTitle('درگاه پرداخت'));
  await bank.getByRole('button', { name: 'پرداخت', exact: true }).click();
  await expect.element(screen.getByText('در حال آماده‌سازی')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'پرداخت سفارش' })).not.toBeInTheDocument();
  await press('سفارش‌های من');
  await expect.poll(leave).toBe(1);
  await expect.element(screen.getByText('سبد خرید شما خالی است')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'پیگیری سفارش' })).not.toBeInTheDocument();
});

test.each([1, 2])(
  'an address that arrives late moves nothing below it, with text of %i times its size',
  async (scale) => {
    const { style } = document.documentElement;
    for (const size of [14, 16]) style.setProperty(`--text-${size}`, `${size * scale}px`);
    onTestFinished(() => {
      for (const size of [14, 16]) style.removeProperty(`--text-${size}`);
    });
    const address = { label: 'خانه', summary: 'تهران، خیابان گلستان، کوچه نسترن، پلاک ۱۲، طبقه ۳، واحد ۵' };
    const heights: number[] = [];
    for (const selectedAddresses of [new Map(), new Map([['billing', address]])]) {
      const checkout = { offer: new CheckoutOffer({}), billing: {}, busy: false };
      const state = { checkout, selectedAddresses, savedAddressesEnabled: true, isReadingBook: true };
      const { screen } = await renderPage(
        <div style={{ inlineSize: 320, padding: 20 }}>
          <AddressStep state={state as unknown as CheckoutScreenState} checks={new FormChecks()} />
        </div>,
      );
      const form = screen.getByText('ارسال به نشانی دیگر');
      await expect.element(form).toBeVisible();
      heights.push(form.element().getBoundingClientRect().top);
      await screen.unmount();
    }
    expect(heights[1]).toBe(heights[0]);
  },
);

test('who taps twice to go on is not led back by the button that has come there', async () => {
  const { screen } = await openCheckout();
  onTestFinished(judgeTaps());
  await screen.getByLabelText('نام خانوادگی *').fill('احمدی');
  const finger = new HastyFinger();
  await finger.tap(screen.getByRole('button', { name: 'ادامه', exact: true }));
  const delivery = screen.getByRole('heading', { name: 'روش دریافت' });
  await expect.element(delivery).toBeVisible();
  const back = screen.getByRole('button', { name: 'ویرایش مرحله قبل' });
  await expect.element(back).toBeEnabled();
  await finger.again(350);
  await expect.element(delivery).toBeVisible();
  await finger.tap(back);
  await expect.element(delivery).not.toBeInTheDocument();
});

test('an order by keys alone: each step says where it is, and the focus is never lost', async () => {
  const { screen } = await openCheckout();
  const button = (name: string) => screen.getByRole('button', { name, exact: true });
  const press = async (control: Locator, key = '{Enter}') => {
    await expect.element(control).toBeVisible();
    for (let tabs = 0; document.activeElement !== control.element() && tabs < 40; tabs++)
      await userEvent.tab();
    await expect.element(control).toHaveFocus();
    await userEvent.keyboard(key);
  };
  const isAt = (step: string) => expect.element(screen.getByRole('group', { name: step })).toHaveFocus();
  for (let presses = 0; presses < 2; presses++) {
    await press(button('ادامه'));
    await expect.element(screen.getByRole('textbox', { name: 'نام خانوادگی' })).toHaveFocus();
  }
  await userEvent.keyboard('احمدی');
  await press(button('ادامه'));
  await isAt('مرحله 2 از ۳ · ارسال و پرداخت');
  // What is missing comes to her.
  await press(button('ادامه'));
  const online = screen.getByRole('radio', { name: 'پرداخت اینترنتی' });
  await expect.element(online).toHaveFocus();
  await press(online, ' ');
  await press(button('ادامه'));
  await isAt('مرحله 3 از ۳ · بررسی نهایی');
  await press(screen.getByRole('checkbox'), ' ');
  await press(button('ثبت سفارش'));
  await isAt('پیگیری سفارش');
  await press(button('پرداخت سفارش'));
  const bank = page.frameLocator(page.getByTitle('درگاه پرداخت'));
  await bank.getByRole('button', { name: 'پرداخت', exact: true }).click();
  await expect.element(screen.getByText('در حال آماده‌سازی')).toBeVisible();
  // The button that led away has gone.
  const receipt = button('به‌روزرسانی وضعیت').element().closest('[data-kind=page]');
  await expect.poll(() => receipt?.contains(document.activeElement)).toBe(true);
});

test('who changes the contact details begins with the first of them; fields that show by themselves take no focus', async () => {
  const { screen, stack, press } = await openCheckout();
  const missing = screen.getByLabelText('نام خانوادگی *');
  await expect.element(missing).toBeVisible();
  expect(document.activeElement?.matches('input')).toBe(false);
  await missing.fill('احمدی');
  await press('ادامه');
  await expect.element(screen.getByRole('heading', { name: 'روش دریافت' })).toBeVisible();
  stack.maybePop();
  await expect.element(missing).toBeVisible();
  stack.maybePop();
  await press('ادامه خرید');
  await press('ویرایش اطلاعات تماس');
  await expect.element(screen.getByLabelText('نام *')).toHaveFocus();
});

test('with very large letters, or on a low screen, everything scrolls as one', async () => {
  const { screen, device } = await openCheckout();
  const line = screen.getByRole('heading', { name: 'مرحله 1 از ۳ · نشانی' });
  await expect.element(screen.getByRole('heading', { name: 'نشانی صورت‌حساب' })).toBeVisible();
  await expect.element(line).not.toBeInTheDocument();
  device.change({ scaleText: (points) => points * 1.5 });
  await expect.element(line).not.toBeInTheDocument();
  device.change({ scaleText: (points) => points * 1.6 });
  await expect.element(line).toBeVisible();
  device.change({ scaleText: (points) => points });
  await expect.element(line).not.toBeInTheDocument();
  onTestFinished(() => page.viewport(360, 780));
  await page.viewport(360, 599);
  await expect.element(line).toBeVisible();
  await page.viewport(360, 600);
  await expect.element(line).not.toBeInTheDocument();
});

const transfer: JsonObject = { status: 'awaiting_bank_transfer', bank_accounts: [{ iban: 'IR1' }] };

test.each<[string, JsonObject, JsonObject]>([
  ['در انتظار واریز', { status: 'on-hold' }, transfer],
  ['در انتظار بررسی', { status: 'on-hold' }, {}],
  ['در راه شما', { status: 'sent', status_label: 'در راه <b>شما</b>' }, {}],
  ['sent', { status: 'sent' }, {}],
])('a receipt says «%s»', async (status, facts, payment) => {
  const checkout = { receipt: {}, busy: false };
  const order = Order.ofReceipt({ order: { id: 7, ...facts }, payment });
  const { screen } = await renderPage(
    <OrderReceipt state={{ checkout, order } as unknown as CheckoutScreenState} />,
  );
  await expect.element(screen.getByRole('heading', { name: 'سفارش 7' })).toBeVisible();
  await expect.element(screen.getByText(status, { exact: true })).toBeVisible();
});
