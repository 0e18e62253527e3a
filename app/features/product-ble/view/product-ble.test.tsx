/*
 * Tests the Bluetooth sender and the receiving tile in a browser page against a scripted phone.
 * open renders both, notes the calls to the phone in asked and the opened pages in opened, and
 * returns helpers that press buttons and speak for the phone. say uses the session number of the
 * latest call, so an exchange has to be begun with start, which waits until the phone was asked;
 * otherwise an event would carry an older number.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import type { Page } from '../../../app-state/page.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { sampleProduct } from '../../../data/scripted-shop.testing.ts';
import { Product } from '../../../domain/product.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import type { HostValue } from '../../../platform/platform.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { HastyFinger, rest } from '../../../toolkit/gestures/test-finger.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { judgeTaps } from '../../../toolkit/taps/judge-taps.ts';
import { ProductBleReceiveTile, showProductBleSender } from './product-ble.tsx';
import '../../../design/theme/theme.css';

const channel = 'zelvora/product-ble';

/**
 * showProductBleSender needs a page context, which the hook gives only inside a rendered page.
 */
function Sender() {
  const context = usePageContext();
  const product = new Product(sampleProduct(7, { name: 'Arduino' }));
  return <Button onClick={() => void showProductBleSender(context, product)}>send</Button>;
}

async function open() {
  const opened: Page[] = [];
  const asked: string[] = [];
  let session: HostValue = null;
  const take = (method: string) => (argument: HostValue) => {
    // Each call carries its session, so this is the number of whichever call came last.
    session = (argument as { session: number }).session;
    asked.push(method);
    return true;
  };
  const methods = ['send', 'scan', 'read', 'stop'].map((method) => [method, take(method)]);
  const { platform, host, dispose } = await createBrowserTestPlatform({
    channels: { [channel]: Object.fromEntries(methods) },
  });
  onTestFinished(dispose);
  // blocksStore is a plain field here: a test that sets it notifies nobody, and it takes effect
  // when it is next read.
  const support = Object.assign(new ValueNotifier(0), { blocksStore: false });
  const hub: Partial<AppState> = { platform, clientSupport: support as never };
  // Notes the page and draws nothing, so a test sees that a page was opened without needing its
  // content.
  const routeOf = (page: Page) => {
    opened.push(page);
    return { view: () => null };
  };
  const page = await renderPage(
    <>
      <Sender />
      <ProductBleReceiveTile />
    </>,
    undefined,
    (pages) => (
      <TestHub hub={hub} routeOf={routeOf}>
        {pages}
      </TestHub>
    ),
  );
  const press = (name: string | RegExp) => page.screen.getByRole('button', { name }).click();
  // The event comes after the session and could replace it.
  const say = (event: Record<string, HostValue>) =>
    host.channels.invoke(channel, 'state', { session, ...event });
  const start = async (name: string) => {
    // A test may run several exchanges, so start waits for one more than before the press and not
    // for a fixed number.
    const sessions = () => asked.filter((method) => method === 'send' || method === 'scan').length;
    const before = sessions();
    await press(name);
    await expect.poll(sessions).toBe(before + 1);
  };
  return { ...page, press, say, start, asked, opened, support };
}

test('the sender shows its code, and for older phones the end of it', async () => {
  const { screen, press, say, start, asked } = await open();
  // This only opens the dialog; the phone is first asked when the start button in it is pressed.
  await press('send');
  await start('شروع ارسال');
  await say({ state: 'advertising', code: '1234567890123' });
  await expect.element(screen.getByText('1234567890123', { exact: true })).toBeVisible();
  const note = screen.getByText(/^در گیرنده‌های قدیمی/);
  await expect.element(note).toBeVisible();
  // The last six of the 13 digits, between the characters that isolate their direction.
  expect(note.element().textContent).toMatch(/\u2066890123\u2069$/);
  // The same session may bring a new code. This one has just six digits, so the note has to go.
  await say({ state: 'advertising', code: '123456' });
  await expect.element(note).not.toBeInTheDocument();
  await press('توقف');
  // The dialog sends its stop without waiting for it, hence the poll.
  await expect.poll(() => asked).toEqual(['send', 'stop']);

  await press('send');
  await start('شروع ارسال');
  await say({ state: 'unsupported' });
  await expect.element(screen.getByText('این دستگاه از این روش اشتراک‌گذاری پشتیبانی نمی‌کند.')).toBeVisible();
  // The dialog is left with its closing button alone, as another attempt would be of no use on
  // this device.
  const buttons = screen.getByRole('dialog').getByRole('button');
  expect(buttons.elements().map(({ textContent }) => textContent)).toEqual(['بستن']);
});

test('a received product opens only if the shopper wants it and the store is still open', async () => {
  const { press, say, start, opened, support } = await open();
  // Goes as far as the question whether to open the product, and leaves the answer to the test.
  const receive = async () => {
    await press(/^دریافت کالا با بلوتوث/);
    await start('شروع جست‌وجو');
    await say({ state: 'scanning', codes: ['123456'] });
    await press('123456');
    await say({ state: 'received', url: 'https://app.zelvora.example/product/id/42/' });
  };
  await receive();
  await press('بستن');
  await receive();
  // The store is blocked while the question is already on the screen, so the press that follows
  // must lead nowhere.
  support.blocksStore = true;
  await press('باز کردن کالا');
  support.blocksStore = false;
  await receive();
  // By now one link was declined, one was accepted while the store was blocked, and the third
  // still waits for an answer. Only the press after this may open a page.
  expect(opened).toEqual([]);
  await press('باز کردن کالا');
  expect(opened).toMatchObject([{ kind: 'storeLink', link: { productId: 42 } }]);
});

test('a sender that has just come to where the finger was going is not chosen', async () => {
  // judgeTaps returns the function that ends its work, which runs when the test is over.
  onTestFinished(judgeTaps());
  const { screen, press, say, start, asked } = await open();
  await press(/^دریافت کالا با بلوتوث/);
  await start('شروع جست‌وجو');
  await say({ state: 'scanning', codes: ['111111', '222222'] });
  const other = screen.getByRole('button', { name: '222222' });
  await expect.element(other).toBeVisible();
  const finger = new HastyFinger();
  await rest(500); // she reads the two
  // The tap is set 300 ms ahead, and the list changes in the meantime. 222222 moves from the
  // second place to the first, where 111111 was, shortly before the finger lands.
  const at = performance.now() + 300;
  await say({ state: 'scanning', codes: ['222222'] });
  // The new list has to be drawn before the tap; otherwise the finger would meet the old one.
  await expect.element(screen.getByRole('button', { name: '111111' })).not.toBeInTheDocument();
  await finger.tap(other, { at });
  // The tap reached a button whose code had only just come, so no read was asked for.
  expect(asked).toEqual(['scan']);
  // A second tap on the same button counts, which shows that it was held back only for a while.
  await finger.tap(other);
  await expect.poll(() => asked).toEqual(['scan', 'read']);
});
