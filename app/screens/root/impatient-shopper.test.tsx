/*
 * Walks through screens where one tap brings something risky to the place of the button just
 * tapped, and checks that a quick second tap does not arrive as a click. Each entry of steps sets
 * up its own scene and, once per pause, returns to the same button. The test at the end supplies
 * the tapping: it waits for the button, taps, waits for what the tap brings, taps again after the
 * pause and counts the clicks. An entry therefore has to leave the screen ready for its next
 * round.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { Locator } from 'vitest/browser';
import { TestHub } from '../../app-state/test-hub.testing.tsx';
import type { ImageSource } from '../../design/photos/loading/image-layer.ts';
import { ZvPhotoScope } from '../../design/photos/photo-scope.tsx';
import { SavedAddressRepository } from '../../features/addresses/saved-address-repository.ts';
import { PhotoOwner } from '../../features/administration/photo-owner.ts';
import { freshProfile } from '../../features/administration/view/fresh-profile.testing.ts';
import { ManagedStoreValue } from '../../features/administration/view/managed-store-value.tsx';
import { PhotoManager } from '../../features/administration/view/photo-manager.tsx';
import {
  codesUntil,
  ExchangeHub,
  sampleProduct,
} from '../../features/line-exchange/exchange-scene.testing.ts';
import { sendProductLineExchange } from '../../features/line-exchange/view/product-line-exchange.tsx';
import { LauncherBadgeDemo } from '../../features/settings/view/launcher-badge-demo.tsx';
import { showUpdateScreen } from '../../features/updates/view/update-screen-scene.testing.tsx';
import { createBrowserTestPlatform } from '../../platform/browser-test-platform.testing.ts';
import type { PhoneCall } from '../../platform/phone-methods.ts';
import type { HostValue } from '../../platform/platform.ts';
import { HastyFinger } from '../../toolkit/gestures/test-finger.testing.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { judgeTaps } from '../../toolkit/taps/judge-taps.ts';
import { openHub } from '../open-hub.testing.tsx';
import { openStore } from '../store/store-scene.testing.tsx';

/**
 * Taps a button twice, the second time when something has come of the first tap; the finger does not know it yet.
 * What has come stays as it is.
 */
type TapTwice = (button: Locator, brings: Locator) => Promise<void>;

/**
 * Each brings the shopper before a button and has it tapped twice, for every pause between the taps. What can be
 * pressed only once it was read is tapped by the same finger, which takes its time.
 */
type Step = (pauses: readonly TapTwice[], finger: HastyFinger) => Promise<void>;

/**
 * Each key ends the name of its test, after «an impatient finger stays before».
 */
const steps: Readonly<Record<string, Step>> = {
  'the last step of the checkout, which would place the order': async (pauses, finger) => {
    const { hub, screen, goTo } = await openStore({ account: 'new' });
    const book = new SavedAddressRepository(hub.auth, hub.platform.secureStore);
    const home = { label: 'خانه', country: 'IR', state: 'THR', city: 'تهران', address_1: 'خیابان گلستان' };
    // The address is stored before the checkout opens, and the walk below types only the surname.
    const address = await book.save(await book.list(), undefined, { ...home, postcode: '1457893210' });
    if (address) await book.setDefault(await book.list(), address, 'billing');
    await goTo('سبد خرید');
    const product = hub.products.find(({ purchasable }) => purchasable);
    if (product) hub.setQuantity(product, 1);
    const button = (name: string) => screen.getByRole('button', { name, exact: true });
    await button('ادامه خرید').click();
    await screen.getByLabelText('نام خانوادگی *').fill('احمدی');
    await button('ادامه').click();
    await screen.getByRole('radio', { name: 'پرداخت اینترنتی' }).click();
    await button('ادامه').click();
    await screen.getByRole('checkbox').click();
    await expect.element(button('ثبت سفارش')).toBeEnabled();
    // One checkout serves all the pauses: each round goes back a step and comes forward again to
    // the button that would place the order.
    for (const twice of pauses) {
      await finger.tap(button('ویرایش مرحله قبل'));
      await twice(button('ادامه'), button('ثبت سفارش'));
    }
    await expect.element(button('ثبت سفارش')).toBeEnabled();
    // The product is still in the cart after the last round, a second sign that no order was
    // placed beside the count of clicks.
    expect(hub.cartCount).toBe(1);
  },

  'the last step of a request, which would send it': async (pauses, finger) => {
    const { screen, pages } = await openHub(await createBrowserTestPlatform({ account: 'new' }));
    void pages.open({ kind: 'requestForm', form: 'foreign' });
    const button = (name: string) => screen.getByRole('button', { name, exact: true });
    await screen.getByLabelText('پارت‌نامبر').fill('LM358');
    await button('ادامه').click();
    await button('ادامه').click();
    // Matches only the start of the label, so whatever follows the name of the field does not
    // matter.
    await screen.getByLabelText(/^نام و نام خانوادگی/).fill('سارا');
    await screen.getByLabelText(/^شماره همراه/).fill('09120000001');
    await screen.getByRole('checkbox').click();
    // The fields are filled once; going back a step and forward again brings the sending button
    // anew for the next pause.
    for (const twice of pauses) {
      await finger.tap(button('مرحله قبل'));
      await twice(button('ادامه'), button('تأیید و ثبت درخواست'));
    }
  },

  'the last look at a rate, which would change it for all': async (pauses) => {
    const { screen, stack, hub } = await openStore({ account: 103 });
    await freshProfile(hub.auth);
    const view = () => (
      <ManagedStoreValue auth={hub.auth} code="USD" onChanged={() => undefined}>
        <h2>دلار</h2>
      </ManagedStoreValue>
    );
    stack.open({ view });
    // A right click on the wrapped heading leads to the form that is filled next.
    await screen.getByRole('heading', { name: 'دلار' }).click({ button: 'right' });
    await screen.getByLabelText('نرخ هر واحد به تومان').fill('98765');
    const button = (name: string) => screen.getByRole('button', { name, exact: true });
    for (const twice of pauses) {
      await twice(button('بازبینی'), button('ثبت تغییر'));
      // Back from the review to the form, where the rate typed above can be reviewed again in the
      // next round.
      await button('اصلاح').click();
    }
  },

  'the question about the order of photos, which would save it for all': async (pauses) => {
    const { screen, stack, hub } = await openStore({ account: 103 });
    await freshProfile(hub.auth);
    const { products } = await hub.repository.products(hub.query, 1);
    const product = products.find(({ hasCardPhoto }) => hasCardPhoto);
    const owner = product && PhotoOwner.from(product);
    // Without a product that has a photo there would be nothing to put in order, so the test stops
    // here with a clear reason.
    if (!owner) throw new Error('There is no photo');
    const inputs = {
      ...{ controller: hub.auth, owner, productName: product.name, pictureKey: '', selectCurrent: false },
      sessionIdentity: hub.auth.sessionIdentity ?? '',
      onSaved: undefined,
    };
    stack.open({ view: () => <PhotoManager inputs={inputs} onClose={() => undefined} /> });
    const button = (name: string) => screen.getByRole('button', { name, exact: true });
    // Moves one photo so that there is a change to save. This is done once: the way back from the
    // question keeps the change, and the next round can ask again.
    await button('جابه‌جایی به بعد').first().click();
    for (const twice of pauses) {
      await twice(button('ثبت تغییرها'), button('تأیید و ثبت'));
      // More than one button can have this name; the last one in the document is taken.
      await button('بازگشت').last().click();
    }
  },

  'the undoing of a favourite, which could be undone in turn': async (pauses) => {
    const { screen, hub, device, goTo } = await openStore({ account: 'new' });
    device.change({ accessibleNavigation: true }); // the way back stays until it is taken
    await goTo('جستجو');
    const undo = screen.getByRole('button', { name: 'بازگردانی' });
    for (const twice of pauses) {
      await screen.getByRole('button', { name: 'افزودن به علاقه‌ها' }).first().click();
      await expect.element(screen.getByText('به علاقه‌ها اضافه شد.')).toBeVisible();
      // What comes here is a message and not a button. The undo locator looks anew each time, so
      // it could also find a way back that belongs to this second message.
      await twice(undo, screen.getByText('از علاقه‌ها حذف شد.'));
      // Had the second tap taken the removal back, the favourite would be here again and the size
      // would be 1.
      expect(hub.favoriteIds.size).toBe(0);
      await screen.getByRole('button', { name: 'بستن پیام' }).click();
      // Waits until the old message has gone, or the next round could find its undo button instead
      // of the one that belongs to the new favourite.
      await expect.element(undo).not.toBeInTheDocument();
    }
  },

  'a download that goes on, which could be paused again': async (pauses) => {
    const { screen, phone, controller } = await showUpdateScreen({ phase: 'paused' });
    // Resuming is the only call that changes the phase here. A stray pause would leave it as it
    // is, so it is the count of clicks that would show one.
    phone.answer = (method) => {
      if (method === 'resume') phone.status = { ...phone.status, phase: 'downloading' };
      return undefined;
    };
    for (const twice of pauses) {
      // The round before has left the download running. The phone is set back first and refresh()
      // comes after it, so that the controller reads the paused phase and the button to go on
      // returns.
      phone.status = { ...phone.status, phase: 'paused' };
      await controller.refresh();
      await twice(
        screen.getByRole('button', { name: 'ادامهٔ دریافت' }),
        screen.getByRole('button', { name: 'توقف دریافت' }),
      );
    }
  },

  'the test of the badge, which could be ended': async (pauses) => {
    const channels = {
      // Starting answers 'active' and any other call 'idle', so the same answer also serves for
      // ending the test of the badge.
      invoke: async (...[, method]: PhoneCall) => (method === 'badgeDemoStart' ? 'active' : 'idle'),
    };
    const device = { state: 'resumed', addListener: () => undefined, removeListener: () => undefined };
    const hub = { platform: { channels, device } } as never;
    const { screen } = await renderPage(<LauncherBadgeDemo />, undefined, (pages) => (
      <TestHub hub={hub}>{pages}</TestHub>
    ));
    const stop = screen.getByRole('button', { name: 'پاک کردن نشان آزمایشی' });
    for (const twice of pauses) {
      await twice(screen.getByRole('button', { name: 'آزمایش عدد ۳' }), stop);
      // Ends it with an ordinary click, which brings back the button that the next round starts
      // from.
      await stop.click();
    }
  },

  'the list for another phone, which would be shown to it': async (pauses) => {
    const { pairing, envelope } = codesUntil(Date.now() + 150_000);
    // Answers by the name of the method. The other phone is found at once, so scanning needs no
    // camera; a method that is not listed gets null.
    const answers: Readonly<Record<string, HostValue>> = {
      acquire: true,
      preparePeer: { state: 'ready' },
      pair: { state: 'found', payload: pairing },
      seal: envelope,
    };
    const channels = { invoke: async (...[, method]: PhoneCall) => answers[method] ?? null };
    const hub = new ExchangeHub();
    Object.assign(hub, { platform: { channels } });
    const { stack, screen } = await renderPage('فروشگاه', undefined, (pages) => (
      <TestHub hub={hub.state}>
        <ZvPhotoScope images={{} as ImageSource} channels={channels}>
          {pages}
        </ZvPhotoScope>
      </TestHub>
    ));
    onTestFinished(() => stack.popToFirst()); // there is one exchange at a time
    for (const twice of pauses) {
      // Not awaited, because the lines below play the exchange that this call opens.
      void sendProductLineExchange({ mounted: true, isCurrent: true, stack }, hub.state, [sampleProduct(1)]);
      await screen.getByRole('checkbox', { name: 'S1' }).click();
      await twice(
        screen.getByRole('button', { name: 'اسکن کد گیرنده' }),
        screen.getByRole('button', { name: 'تأیید و نمایش کد ارسال' }),
      );
      await screen.getByRole('button', { name: 'بستن' }).click();
      // The sheet takes a moment to leave. Only when the first page is alone again may the next
      // round start another exchange.
      await expect.poll(() => stack.routes).toHaveLength(1);
    }
  },
};

test.each(Object.entries(steps))('an impatient finger stays before %s', async (_, play) => {
  // judgeTaps() starts at once, and what it returns is run when the test ends. It comes before the
  // counter, so anything it listens to on the window hears a click first.
  onTestFinished(judgeTaps());
  let presses = 0;
  const count = () => void presses++;
  // In the capture phase the window hears a click before the button does, so a second click is
  // counted even if the button would ignore it.
  window.addEventListener('click', count, { capture: true });
  onTestFinished(() => window.removeEventListener('click', count, { capture: true }));
  const finger = new HastyFinger();
  // Makes one function for each pause in milliseconds, all with the same finger and the same
  // counter. The rounds must therefore run one after another, as the steps do by awaiting each.
  const pauses = [100, 280, 500].map(
    (pause): TapTwice =>
      async (button, brings) => {
        await expect.element(button).toBeEnabled();
        // Set back only here, so that the clicks which led to the button are not counted.
        presses = 0;
        await finger.tap(button);
        // The second tap must meet what has come. Sent earlier, it could land on the old button
        // and would prove nothing.
        await expect.element(brings).toBeVisible();
        await finger.again(pause);
        // Exactly the first tap has arrived: 2 would mean that the second one pressed something,
        // and 0 that even the first was lost.
        expect(presses).toBe(1);
      },
  );
  await play(pauses, finger);
});
