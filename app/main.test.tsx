/*
 * Runs the whole application through `main` in a real browser and judges it by what a shopper
 * sees, hears or taps. A test prepares a platform first, with stored preferences, host answers or
 * spies, because `main` begins to use them at once; then it hands that platform over in place of
 * the page's own. The completion step is a spy around the real function, which lets tests count
 * it, break it or hold it back. `dispose` ends the platform at the end of a test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
// Loaded here, so that no test waits for all of it.
import './application.tsx';
import { buildSettings } from './base/build-settings.ts';
import { ConnectionError } from './base/errors.ts';
import { StoreRepository } from './data/store-repository.ts';
import { main } from './main.tsx';
import { createBrowserTestPlatform } from './platform/browser-test-platform.testing.ts';
import type { Platform } from './platform/platform.ts';
import { completeApplication } from './screens/root/completion.tsx';
import { HastyFinger, TestFinger } from './toolkit/gestures/test-finger.testing.ts';
import { listen } from './toolkit/heard.testing.ts';
import { say } from './toolkit/say.ts';

// The failures below are meant to happen.
vi.mock('./base/report-error.ts', () => ({ reportError: () => undefined }));
// With `spy` the real function still runs, but its calls are recorded and a single one can be
// replaced.
vi.mock('./screens/root/completion.tsx', { spy: true });

const isDenied = /نسخهٔ برنامه قابل تأیید نیست/;

// The React roots are not unmounted here; only their elements leave the document, so that the next
// test's queries don't find two applications.
afterEach(() => {
  say('');
  // Of the place that speaks to screen readers there is one for all pages.
  document.body.replaceChildren(...document.querySelectorAll('body > [role=status]'));
});

/** A page as the host serves it. */
function emptyPage(): HTMLElement {
  const element = document.createElement('div');
  // A bare `div` has no height of its own, and the application would have nothing to fill.
  element.style.blockSize = '100dvh';
  document.body.append(element);
  return element;
}

test('a phone that does not say how the application was distributed gets a page that says so', async () => {
  const { platform, host, dispose } = await createBrowserTestPlatform();
  // Without this answer `verifyDistributionStartup` has nothing to judge by, and `main` lands in
  // its catch with the platform already open.
  await host.channels.silence('zelvora/platform', 'getDistributionContext');
  await main(emptyPage(), () => platform);
  await expect.element(page.getByText(isDenied)).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'تلاش دوباره' })).toBeVisible();
  dispose();
});

test('whatever else goes wrong, the window is never empty', async () => {
  // Here the platform itself fails to open, so `main` has no device settings to take a theme from
  // and must draw the failure page without them.
  await main(emptyPage(), () => {
    throw new Error('No host');
  });
  await expect.element(page.getByText('برنامه باز نشد. دوباره تلاش کنید.')).toBeVisible();
});

test('an application that shows itself and then can not go on does not stand there deaf to every tap', async () => {
  const { platform, dispose } = await createBrowserTestPlatform();
  // Only the next call throws; later tests get the real completion again.
  vi.mocked(completeApplication).mockImplementationOnce(() => {
    throw new Error('Unreadable');
  });
  await main(emptyPage(), () => platform);
  const again = page.getByRole('button', { name: 'تلاش دوباره' });
  await expect.element(again).toBeVisible();
  // Stopping the event at the button keeps it from React's listener on the root, so the click is
  // counted but the retry itself does not run.
  const pressed = vi.fn((event: Event) => event.stopPropagation());
  again.element().addEventListener('click', pressed, { capture: true });
  // Clicks again and again until one arrives, since the page may still refuse the first.
  await expect.poll(() => again.click().then(() => pressed.mock.calls.length)).toBeGreaterThan(0);
  dispose();
});

/** How often the application came to be whole there; one of a test before may still be about to. */
function completionsOn({ preferences }: Platform): number {
  // The spy is shared by the tests of this file, so its calls are told apart by the preferences
  // object, which belongs to one platform.
  const { calls } = vi.mocked(completeApplication).mock;
  return calls.filter(([root]) => root.platform.preferences === preferences).length;
}

/** Holds the rest of the application back until it is called. */
async function holdCompletion(): Promise<() => Promise<void>> {
  // The ordinary import would give the spy, and calling that from its own replacement would not be
  // the real thing.
  const { completeApplication: complete } = await vi.importActual<
    typeof import('./screens/root/completion.tsx')
  >('./screens/root/completion.tsx');
  // Carries a function, not a result: the completion is kept with its arguments and runs only when
  // someone calls it.
  const ready = Promise.withResolvers<() => void>();
  // Has to be set before `main` runs, or the application completes itself unhindered.
  vi.mocked(completeApplication).mockImplementationOnce((...parts) =>
    ready.resolve(() => complete(...parts)),
  );
  // May be called before the application has got as far as its completion; it then waits for that
  // moment.
  return async () => (await ready.promise)();
}

/** A phone on which the store has been seen before. */
async function usedPhone({ grid }: { grid: boolean }) {
  // Everything is stored before the phone is returned, so `main` finds it at the start: `welcomed`
  // passes over the welcome, and `bootstrap` gives the store a product to show without asking the
  // shop.
  const phone = await createBrowserTestPlatform();
  const { preferences } = phone.platform;
  const product = { id: 1, name: 'برد', is_in_stock: true, prices: { price: '1000' } };
  await preferences.setBool('welcomed', true);
  await preferences.setBool('grid', grid);
  await preferences.setString('bootstrap', JSON.stringify({ featured: [product] }));
  return phone;
}

test('Enter in the search field leads to the search, even before the application can act', async () => {
  const { platform, dispose } = await usedPhone({ grid: true });
  await main(emptyPage(), () => platform);
  const entrance = page.getByRole('searchbox');
  await expect.element(entrance).toBeVisible();
  // Nothing waits for the completion here; the key is pressed as soon as the field can be seen.
  entrance.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('heading', { name: 'جستجوی محصولات' })).toBeVisible();
  dispose();
});

test('what a resting finger chooses before the application can act is done once it can', async () => {
  const { platform, dispose } = await usedPhone({ grid: false });
  // Holds the application in its early state for the whole gesture, however fast the machine is.
  const goOn = await holdCompletion();
  await main(emptyPage(), () => platform);
  await expect.element(page.getByText('برد', { exact: true })).toBeVisible();

  // The middle of an element in the window: one at x 10 with a width of 100 gives 60. A key that
  // is not found gives 0, 0.
  const centerOf = (key: string) => {
    const { x, y, width, height } =
      document.querySelector(`[data-key=${key}]`)?.getBoundingClientRect() ?? new DOMRect();
    return { x: x + width / 2, y: y + height / 2 };
  };
  const finger = new TestFinger();
  const row = centerOf('catalog-row-slide');
  // The finger stays down until the preview says that an option can be chosen; moving earlier
  // would find no option to move to.
  await finger.down(row.x, row.y);
  await expect.element(page.getByText('برای انتخاب، روی گزینه رها کنید')).toBeVisible();
  const add = centerOf('preview-action-2');
  // The way from the row to the option, not a place in the window.
  await finger.move(add.x - row.x, add.y - row.y);
  await finger.up();
  // The choice was made while nothing could carry it out. The cart shows one item only if it was
  // kept until now.
  await goOn();
  await expect.element(page.getByRole('button', { name: 'سبد خرید، 1' })).toBeVisible();
  dispose();
});

test('the store opens in a browser that does not tell when it is idle', async () => {
  const { platform, dispose } = await usedPhone({ grid: true });
  // Calling it would throw now, so the start has to get by without it.
  vi.stubGlobal('requestIdleCallback', undefined);
  await main(emptyPage(), () => platform);
  await page.getByRole('navigation').getByRole('button', { name: 'جستجو' }).click();
  await expect.element(page.getByRole('heading', { name: 'جستجوی محصولات' })).toBeVisible();
  dispose();
});

test('who comes by a link finds its page over the store', async () => {
  const { platform, host, dispose } = await usedPhone({ grid: true });
  const link = `https://${buildSettings.webAppHost}/compare/`;
  // The link that the phone was opened with, which the application asks for as it starts.
  await host.channels.answer('zelvora/platform', { initialLink: () => link });
  await main(emptyPage(), () => platform);
  await expect.element(page.getByRole('heading', { name: 'مقایسه محصولات' })).toBeVisible();
  // True means that the application used the step itself. The product behind shows that the store
  // lay under the linked page.
  expect(await host.device.back()).toBe(true);
  await expect.element(page.getByText('برد', { exact: true })).toBeVisible();
  dispose();
});

test('whoever comes to another tab without the bar hears its name, on the way back too', async () => {
  const { platform, host, dispose } = await usedPhone({ grid: true });
  await main(emptyPage(), () => platform);
  await page.getByRole('navigation').getByRole('button', { name: 'جستجو' }).click();
  await expect.element(page.getByRole('heading', { name: 'جستجوی محصولات' })).toBeVisible();
  // Listens only from here on, so that what was said during the start is not taken for an answer.
  const heard = listen();
  // A link that comes while the application runs is sent to it over a channel, unlike the initial
  // one, which it asks for.
  await host.channels.emit('zelvora/links', `https://${buildSettings.webAppHost}/favorites/`);
  await expect.poll(() => heard.at(-1)).toBe('علاقه‌های من');
  await host.device.back();
  await expect.poll(() => heard.at(-1)).toBe('جستجوی محصولات');
  dispose();
});

test('a version that is no longer served can be renewed from the page that says so', async () => {
  const asked: string[] = [];
  // Makes a host answer that notes its own name, so `asked` shows which methods were called and
  // how often.
  const note = (method: string) => () => {
    asked.push(method);
    return null;
  };
  const { platform, dispose } = await createBrowserTestPlatform({
    channels: { 'zelvora/updates': { check: note('check') } },
  });
  vi.spyOn(platform.http, 'send').mockImplementation(async ({ url }) => {
    // Only the question about support is answered: `client_support=1&version_code=7` gives 7. Any
    // other request fails as if the phone were offline.
    const installed = /client_support=1.*version_code=([0-9]+)/.exec(url)?.[1];
    if (installed === undefined) throw new ConnectionError('Offline');
    // Repeats the version that was asked about and puts the lowest one still served at 1000.
    const answer = {
      client_support: {
        schema: 1,
        distribution: 'direct',
        installed_version_code: Number(installed),
        latest_version_code: 1000,
        minimum_supported_version_code: 1000,
        status: 'unsupported_version',
        update_source: 'direct',
      },
    };
    const body = new Blob([JSON.stringify(answer)]).stream();
    const headers = new Map([['cache-control', 'no-store']]);
    return { status: 200, reason: '', headers, headerList: [], body, cancel: () => undefined };
  });
  await main(emptyPage(), () => platform);
  await page.getByRole('button', { name: 'بررسی فایل به‌روزرسانی' }).click();
  // Exactly one call: a second check from the same tap would fail this.
  await expect.poll(() => asked).toEqual(['check']);
  dispose();
});

test('even the first photos come through the proxy that the shopper has chosen', async () => {
  const { platform, dispose } = await createBrowserTestPlatform({ shop: true });
  const { http, preferences } = platform;
  // Fills the stored list with the shop's real answer, so that there are photos to ask for at the
  // start. It comes before the spies, or its own requests would count as the first ones.
  await new StoreRepository(platform).bootstrap();
  await preferences.setBool('welcomed', true);
  await preferences.setBool('proxy.enabled', true);
  await preferences.setString('proxy.host', '127.0.0.1');
  await preferences.setInt('proxy.port', 1);
  // Both spies let the real calls through and only note them and their order.
  const setProxy = vi.spyOn(http, 'setProxy');
  const send = vi.spyOn(http, 'send');
  await main(emptyPage(), () => platform);
  await expect.poll(() => send).toHaveBeenCalled();
  expect(setProxy).toHaveBeenCalledExactlyOnceWith('127.0.0.1:1');
  // The order is the point: a request sent before the proxy is set would go out directly.
  expect(setProxy).toHaveBeenCalledBefore(send);
  dispose();
});

test('a phone that knows nothing of the shop shows its products before the application is whole, and asks once', async () => {
  const { platform, dispose } = await createBrowserTestPlatform({ shop: true });
  await platform.preferences.setBool('welcomed', true);
  const send = vi.spyOn(platform.http, 'send');
  // With the completion held, whatever the shelf shows must come from the early part of the start.
  const goOn = await holdCompletion();
  await main(emptyPage(), () => platform);
  const shelf = page.getByRole('list', { name: 'پیشنهادهای فروشگاه' });
  await expect.element(shelf.getByRole('listitem').first()).toBeVisible();
  // The products are on the screen but not stored yet; that is left to the completion.
  expect(platform.preferences.has('bootstrap')).toBe(false);
  await goOn();
  await expect.poll(() => platform.preferences.has('bootstrap')).toBe(true);
  // Counts the addresses in which `media_delivery` is the only parameter. The early part and the
  // completion have to share one answer, or there would be two.
  const questions = send.mock.calls.filter(([{ url }]) => /\/bootstrap\?media_delivery=[^&]*$/.test(url));
  expect(questions).toHaveLength(1);
  dispose();
});

// The first never settles and the second fails at once, so neither a wait nor an error may stop
// the start.
test.each([
  ['does not answer', () => new Promise<never>(() => undefined)],
  ['can not be reached', () => Promise.reject(new ConnectionError('Offline'))],
])('a shop that %s holds up nothing', async (_, send) => {
  const { platform, dispose } = await createBrowserTestPlatform();
  await platform.preferences.setBool('welcomed', true);
  vi.spyOn(platform.http, 'send').mockImplementation(send);
  await main(emptyPage(), () => platform);
  await expect.element(page.getByRole('button', { name: 'حساب من' })).toBeVisible();
  // Exactly one completion: the missing shop neither prevents it nor sets it off twice.
  await expect.poll(() => completionsOn(platform)).toBe(1);
  dispose();
});

test('a new shopper is welcomed, goes back a page, and enters the store', async () => {
  const { platform, host, dispose } = await createBrowserTestPlatform({ shop: true });
  await main(emptyPage(), () => platform);
  const next = page.getByRole('button', { name: 'ادامه' });
  await next.click();
  await expect.element(page.getByRole('img', { name: 'صفحه ۲ از ۳' })).toBeVisible();
  await next.click();
  const enter = page.getByRole('button', { name: 'ورود به فروشگاه' });
  await expect.element(enter).toBeVisible();
  // On the last page the welcome's back guard takes the step, so the application stays open and
  // turns back a page.
  expect(await host.device.back()).toBe(true);
  await expect.element(next).toBeVisible();
  await next.click();
  await enter.click();
  await expect.element(page.getByRole('button', { name: 'خانه' })).toBeVisible();
  // Written by `finishWelcome`; with it the next start goes straight to the store.
  expect(platform.preferences.getBool('welcomed')).toBe(true);
  dispose();
});

test('a new shopper who taps through the welcome without reading it is not held up', async () => {
  const { platform, dispose } = await createBrowserTestPlatform({ shop: true });
  await main(emptyPage(), () => platform);
  // Waits for the completion first, so that the taps are not slowed by the start itself.
  await expect.poll(() => completionsOn(platform)).toBe(1);
  const next = page.getByRole('button', { name: 'ادامه' });
  await expect.element(next).toBeVisible();
  const finger = new HastyFinger();
  await finger.tap(next);
  // The second tap waits for page two, or it could fall on the turn that is still under way.
  await expect.element(page.getByRole('img', { name: 'صفحه ۲ از ۳' })).toBeVisible();
  await finger.again(450);
  await expect.element(page.getByRole('button', { name: 'ورود به فروشگاه' })).toBeVisible();
  dispose();
});
