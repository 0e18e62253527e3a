/*
 * Drives the exchange pages in a browser, on a page stack with a test hub and a phone that answers
 * from a table. The tests press and read what is on the screen, then look at the calls the phone
 * got or the pages that remain. Each one ends its exchange with the close button or by signing in,
 * which changes the session, and awaits the promise of sending or receiving to see that it
 * settles.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import type { ImageSource } from '../../../design/photos/loading/image-layer.ts';
import { ZvPhotoScope } from '../../../design/photos/photo-scope.tsx';
import type { PhoneCall } from '../../../platform/phone-methods.ts';
import type { HostValue } from '../../../platform/platform.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { photograph } from '../../qr-codes/photograph.testing.ts';
import { readQr } from '../../qr-codes/read-qr.testing.ts';
import { codesUntil, ExchangeHub, sampleProduct } from '../exchange-scene.testing.ts';
import {
  receiveLineExchange,
  sendCartLineExchange,
  sendProductLineExchange,
} from './product-line-exchange.tsx';
import '../../../design/theme/theme.css';
import '../../../toolkit/base.css';

/** A phone that answers at once what the test has put down, by channel and method. */
async function openPhone() {
  const hub = new ExchangeHub();
  // Both codes end at the same moment, since approve refuses an envelope whose end differs from
  // that of the pairing. The 150 seconds stay below the 180 that the state accepts at most.
  const { pairing, envelope } = codesUntil(Date.now() + 150_000);
  // The answers are looked up at the time of the call, so a test can still replace one after the
  // phone has been opened.
  const phone = {
    asked: [] as string[],
    answers: {
      'zelvora/product-photo-security acquire': true,
      'zelvora/product-qr preparePeer': { state: 'ready' },
      'zelvora/product-qr pair': { state: 'found', payload: pairing },
      'zelvora/product-qr envelope': { state: 'found', payload: envelope },
      'zelvora/line-exchange createPairing': pairing,
      // The longest one, sealed around 930 letters.
      'zelvora/line-exchange seal': envelope.replace(/C+$/, 'Zv-_'.repeat(330)),
      'zelvora/line-exchange open': 'order\n9::3',
    } as Record<string, HostValue>,
  };
  const channels = {
    invoke: async (...[channel, method]: PhoneCall) => {
      phone.asked.push(`${channel} ${method}`);
      // Calls without an entry, such as the one that closes the exchange, get null.
      return phone.answers[`${channel} ${method}`] ?? null;
    },
  };
  // The hub and the photo scope share these channels, so protection, camera and exchange calls
  // land in one log.
  Object.assign(hub, { platform: { channels } });
  const { stack, screen } = await renderPage('فروشگاه', undefined, (pages) => (
    <TestHub hub={hub.state}>
      <ZvPhotoScope images={{} as ImageSource} channels={channels}>
        {pages}
      </ZvPhotoScope>
    </TestHub>
  ));
  const context = { mounted: true, isCurrent: true, stack };
  // There is one exchange at a time.
  onTestFinished(() => {
    // Runs after a failed test too, so that an exchange left open doesn't stand in the way of the
    // next test. The context is marked first, so code that resumes when the pages go finds it
    // unmounted.
    context.mounted = false;
    stack.popToFirst();
  });
  return { hub, phone, stack, screen, context };
}

test('a cart is sent with a code that the other camera reads from the screen', async () => {
  const { hub, phone, screen, context, stack } = await openPhone();
  hub.putIntoCart(sampleProduct(1), 3);
  // A variable product with no model chosen can't be passed on; it is the one line that the note
  // below counts.
  hub.putIntoCart(sampleProduct(2, 'B', 'variable'), 1);
  const sent = sendCartLineExchange(context, hub.state);
  await expect.element(screen.getByRole('heading', { name: 'انتخاب کالاها' })).toBeVisible();
  await expect
    .element(screen.getByText('ردیف‌های فاقد مدل مشخص، نامعتبر یا تکراری قابل انتخاب نیستند (1 ردیف).'))
    .toBeVisible();
  // A second exchange is turned down while the first is open: the stack keeps its two pages, the
  // shop and the first exchange.
  await sendProductLineExchange(context, hub.state, [sampleProduct(1)]);
  expect(stack.routes).toHaveLength(2);

  const scan = screen.getByRole('button', { name: 'اسکن کد گیرنده' });
  await expect.element(scan).toBeDisabled();
  await screen.getByRole('checkbox', { name: 'S1' }).click();
  await expect.element(screen.getByText('1 ردیف از ۲۰ ردیف انتخاب شده است.')).toBeVisible();
  await scan.click();
  await screen.getByRole('button', { name: 'تأیید و نمایش کد ارسال' }).click();
  const code = screen.getByRole('img', { name: 'کد پاسخ' });
  await expect.element(code).toBeVisible();
  const canvas = code.element().querySelector('canvas');
  const picture = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height);
  if (!picture) throw new Error('There is no code');
  // Draws the code slanted, with four uneven corners, as a camera held by hand would see it.
  // Reading back exactly the sealed text shows that even the longest answer remains legible.
  const photo = photograph(picture, {
    width: 1000,
    height: 1000,
    corners: [
      [70, 60],
      [930, 40],
      [960, 950],
      [40, 930],
    ],
  });
  expect(await readQr(photo)).toEqual([phone.answers['zelvora/line-exchange seal']]);

  await screen.getByRole('button', { name: 'بستن' }).click();
  await sent;
  // The button, the route's result and dispose each try to end the state, but only the first gets
  // through, so the phone hears of it once.
  expect(phone.asked.filter((call) => call === 'zelvora/line-exchange close')).toHaveLength(1);
  expect(stack.routes).toHaveLength(1);
});

test('also from a cart of hundreds a few things are chosen at once, with the way on in sight', async () => {
  const { hub, screen, context } = await openPhone();
  for (let id = 1; id <= 300; id++) hub.putIntoCart(sampleProduct(id), 1);
  const sent = sendCartLineExchange(context, hub.state);
  // Without the exact match, S3 would also find S30 and S300.
  await screen.getByRole('checkbox', { name: 'S3', exact: true }).click();
  const scan = screen.getByRole('button', { name: 'اسکن کد گیرنده' });
  await expect.element(scan).toBeEnabled();
  // The button sits below the scroller and not in it, so it is wholly visible however long the
  // list is.
  await expect.element(scan).toBeInViewport({ ratio: 1 });
  // The list draws only the rows near the viewport, far fewer than the 300 in the cart.
  expect(screen.getByRole('checkbox').elements().length).toBeLessThan(50);
  hub.signIn('one');
  await sent;
});

test('a received list is read, accepted and closed; without protection there is nothing to read', async () => {
  const { hub, phone, screen, context } = await openPhone();
  const received = receiveLineExchange(context, hub.state);
  // Of the 150 seconds slightly less is left at the first look, which rounds down to 149; the
  // pattern allows for about ten seconds of delay.
  await expect.element(screen.getByText(/^پایان تبادل تا 14[0-9] ثانیهٔ دیگر$/)).toBeVisible();
  await screen.getByRole('button', { name: 'اسکن کد پاسخ' }).click();
  await expect.element(screen.getByRole('heading', { name: 'اقلام سفارش' })).toBeVisible();
  await expect.element(screen.getByText('بدون کد کالا')).toBeVisible();
  await screen.getByRole('button', { name: 'پذیرش فهرست' }).click();
  await expect.element(screen.getByRole('heading', { name: 'فهرست پذیرفته شد' })).toBeVisible();
  await screen.getByRole('button', { name: 'بستن' }).click();
  await received;

  phone.answers['zelvora/product-photo-security acquire'] = false;
  const hidden = receiveLineExchange(context, hub.state);
  await expect.element(screen.getByText(/^نمایش فهرست به محافظت از صفحه نیاز دارد/)).toBeVisible();
  const exchange = () => phone.asked.filter((call) => call.startsWith('zelvora/line-exchange'));
  // The log still holds the first exchange, which finished with a close, so only the last entry
  // tells about this one. Waiting for it matters: before that, a missing picture could just mean
  // that there was no code yet.
  await expect.poll(() => exchange().at(-1)).toBe('zelvora/line-exchange createPairing');
  expect(screen.getByRole('img', { name: 'کد دریافت' }).query()).toBeNull();
  hub.signIn('one');
  await hidden;
});

test('a phone held across shows the whole code at once', async () => {
  await page.viewport(640, 320);
  // Registered before anything can fail, because the viewport would otherwise stay wide for later
  // tests.
  onTestFinished(() => page.viewport(360, 780));
  const { hub, screen, context } = await openPhone();
  const received = receiveLineExchange(context, hub.state);
  const code = screen.getByRole('img', { name: 'کد دریافت' });
  await expect.element(code).toBeVisible();
  // Puts the lower edge of the code at the bottom of the view. If its upper edge is then still
  // below the bar, the whole code fits: with a bar ending at 60, say, 260 of the 320 pixels
  // remain.
  code.element().scrollIntoView({ block: 'end' });
  const { top } = code.element().getBoundingClientRect();
  const bar = screen.getByRole('heading', { level: 1 }).element().getBoundingClientRect();
  expect(top).toBeGreaterThanOrEqual(bar.bottom);
  hub.signIn('one');
  await received;
});

test('without a camera nobody receives', async () => {
  const { hub, phone, screen, context, stack } = await openPhone();
  phone.answers['zelvora/product-qr preparePeer'] = { state: 'permission' };
  const received = receiveLineExchange(context, hub.state);
  await expect.element(screen.getByRole('heading', { name: 'اسکن انجام نشد' })).toBeVisible();
  await screen.getByRole('button', { name: 'بستن' }).click();
  await received;
  expect(stack.routes).toHaveLength(1);
  // The camera is prepared before an exchange begins, so a refusal leaves no pairing behind that
  // would have to be closed.
  expect(phone.asked).not.toContain('zelvora/line-exchange createPairing');
});
