/*
 * Renders the settings row and the product menu on a page whose phone answers from a plain object.
 * `open` notes each call to those phone methods in `asked`, and a test may change `answers`
 * between two presses, so one rendered view can meet a phone that changes its mind. The first test
 * is a single chain in which later steps build on the state left by earlier ones; the second
 * renders the menu anew on either side of the id limit.
 */
import type { ReactNode } from 'react';
import { expect, onTestFinished, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { sampleProduct } from '../../../data/scripted-shop.testing.ts';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { Product } from '../../../domain/product.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import type { HostValue } from '../../../platform/platform.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { ProductEventSettings } from './product-event-settings.tsx';
import { ProductExchangeMenu } from './product-exchange-menu.tsx';
import '../../../design/theme/theme.css';

/** A view on a phone that answers as the test says. */
async function open(view: ReactNode, answers: Record<string, HostValue>) {
  const asked: JsonObject[] = [];
  // Handlers are made only for the methods named at the start. A later change to `answers` can
  // alter a reply but cannot add a method.
  const methods = Object.keys(answers).map((method) => [
    method,
    (argument: HostValue) => {
      // Noted before the reply is given, so calls that the phone refuses are counted too, in the
      // order of their arrival.
      asked.push({ [method]: argument as JsonObject });
      // Looked up at the time of the call, from the same object that the test gets back. `false`
      // stays `false`; only a missing answer becomes null.
      return answers[method] ?? null;
    },
  ]);
  const { platform, dispose } = await createBrowserTestPlatform({
    channels: { 'zelvora/platform': Object.fromEntries(methods) },
  });
  // Registered before rendering, so the platform is cleared away even if a later step of the test
  // fails.
  onTestFinished(dispose);
  const hub: Partial<AppState> = {
    platform,
    revision: 0,
    // Listeners are not kept, so this hub never announces a change; what the tests see change
    // comes from the views' own state.
    addListener: () => undefined,
    removeListener: () => undefined,
    feedback: () => undefined,
    favoriteIds: new Set(),
    isComparing: () => false,
  };
  const { screen } = await renderPage(view, new TestDevice(), (pages) => (
    <TestHub hub={hub}>
      {/* What is to be closed by hand stays as long. */}
      <ZvToastHost clock={new FakeClock()}>{pages}</ZvToastHost>
    </TestHub>
  ));
  const press = (name: string | RegExp) => screen.getByRole('button', { name }).click();
  return { screen, press, asked, answers };
}

test('who hears of products is chosen by name, verified and confirmed; the phone has the last word', async () => {
  const { screen, press, asked, answers } = await open(<ProductEventSettings />, {
    productEventTarget: null,
    inspectProductTarget: { package: 'org.example.other', identity: 'a' },
    setProductTarget: false,
  });
  await press(/^رویدادهای کالا/);
  // The field is still empty, so the phone is asked about ''. Its reply names 'org.example.other',
  // which is not what was asked, and the choice stops before the confirmation.
  await press('بررسی برنامه');
  await expect.element(screen.getByText('برنامه‌ای با این شناسه پیدا نشد یا قابل تأیید نیست.')).toBeVisible();
  await press('بستن پیام');
  expect(asked).toContainEqual({ inspectProductTarget: { package: '' } });

  // The spaces around the name are typed on purpose: the reply fits only once they are trimmed.
  const choose = async () => {
    await press(/^رویدادهای کالا/);
    await screen.getByRole('textbox', { name: 'شناسهٔ بسته' }).fill(' org.example.other ');
    await press('بررسی برنامه');
    await press('فعال‌سازی');
  };
  // The phone verifies the name but refuses to set it. The target read afterwards is still null,
  // so the row offers a choice again and `choose` can run a second time.
  await choose();
  await expect.element(screen.getByText('برنامه دوباره تأیید نشد. ارسال فعال نشد.')).toBeVisible();
  await press('بستن پیام');
  expect(asked).toContainEqual({ setProductTarget: { package: 'org.example.other', identity: 'a' } });

  // Both answers must change: the first keeps the warning away, while the name appears only
  // because the target is read again after the edit.
  Object.assign(answers, { setProductTarget: true, productEventTarget: 'org.example.other' });
  await choose();
  await expect.element(screen.getByText('org.example.other')).toBeVisible();
  // Now the phone refuses to end the connection. Its target is unchanged, so the new reading
  // leaves the name on the row beside the error.
  answers.setProductTarget = false;
  await press('قطع اتصال');
  await expect.element(screen.getByText('قطع اتصال انجام نشد.')).toBeVisible();
  await expect.element(screen.getByText('org.example.other')).toBeVisible();
  // Ending uses the same method as choosing, but with no argument, which arrives as null. Earlier
  // calls set a target, hence the last one is taken.
  expect(asked.filter((call) => 'setProductTarget' in call).at(-1)).toEqual({ setProductTarget: null });
});

test('only a public product can leave for other devices', async () => {
  const labels = ['نمایش کد QR کالا', 'ارسال با بلوتوث', 'اشتراک‌گذاری دادهٔ کالا'];
  // The largest id that is still offered, and the next one above it.
  for (const [id, offered] of [
    [999_999_999_999_999, labels],
    [1_000_000_000_000_000, []],
  ] as const) {
    const product = new Product(sampleProduct(id));
    const { screen, press, asked } = await open(<ProductExchangeMenu product={product} />, {
      sharePublicProduct: false,
    });
    await press('گزینه‌های محصول');
    const items = screen.getByRole('menuitem');
    // `elements()` does not wait, so the menu must be seen open before its texts are read.
    await expect.element(items.first()).toBeVisible();
    const texts = items.elements().map(({ textContent }) => textContent ?? '');
    // The common actions are filtered out, so they may change freely; the order of the three
    // labels is still compared.
    expect(texts.filter((text) => labels.includes(text))).toEqual(offered);
    if (offered.length > 0) {
      expect([texts[0], texts.at(-1)]).toEqual([labels[0], labels.at(-1)]);
      await items.last().click();
      await expect.element(screen.getByText('اشتراک‌گذاری دادهٔ کالا در دسترس نیست.')).toBeVisible();
      // Exactly one call: opening the menu asks nothing of the phone.
      expect(asked).toEqual([{ sharePublicProduct: { productId: id } }]);
    }
    // Otherwise the next round would find the menu button of this one as well.
    await screen.unmount();
  }
});
