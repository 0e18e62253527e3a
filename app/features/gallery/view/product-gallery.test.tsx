/*
 * Drives the gallery in a browser page with keys, clicks and simulated fingers, and checks what a
 * shopper would notice: the position text, the zoom percentage, the controls on screen and what
 * the hub recorded. openGallery gives each test a scene with readers such as position, percentage
 * and part. The readers fetch the current value at each call, so they can be polled until a
 * movement or a render has settled. A plain expect stands where the state must already hold, or
 * where something must not have happened.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button } from '../../../toolkit/controls/button.tsx';
import {
  doubleTap,
  HastyFinger,
  rest,
  TestFinger,
  tap,
} from '../../../toolkit/gestures/test-finger.testing.ts';
import { showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { judgeTaps } from '../../../toolkit/taps/judge-taps.ts';
import { openGallery, photo, productWith, spreadFingers } from './gallery-scene.testing.tsx';
import '../../../design/theme/theme.css';

/** After so long, a touch does not belong to the last tap any more. */
const doubleTapMs = 400;
/**
 * The centre of the 360 by 780 viewport, as x and y: 360 / 2 = 180 and 780 / 2 = 390.
 */
const middle: readonly [number, number] = [180, 390];
/**
 * x and y are distances from where the finger came down, not places on the screen. The start can
 * be moved sideways for a long swipe: 80 + 240 = 320 stays within a width of 360, while 180 + 240
 * = 420 would not.
 */
const swipe = async (x: number, y: number, from = middle[0]) => {
  const finger = new TestFinger();
  await finger.down(from, middle[1]);
  await finger.move(x, y);
  await finger.up();
};

test('keys turn the photos and zoom; Escape leaves the full screen first, then the gallery', async () => {
  // An index past the end is brought back to the last photo, so 9 opens the third of three.
  const { screen, hub, closed, position, percentage } = await openGallery({
    product: productWith('abc'),
    initialIndex: 9,
  });
  await expect.poll(position).toBe('3 از 3');
  // The pages run from right to left, so ArrowRight leads back and ArrowLeft leads on. The third
  // row also tries the edge: from photo 1 ArrowRight changes nothing, then ArrowLeft leads to 2.
  // Had the first key wrapped round to 3, the pair would end elsewhere.
  for (const [key, place] of [
    ['{ArrowRight}', '2 از 3'],
    ['{PageUp}', '1 از 3'],
    ['{ArrowRight}{ArrowLeft}', '2 از 3'],
    ['{PageDown}', '3 از 3'],
  ] as const) {
    await userEvent.keyboard(key);
    await expect.poll(position).toBe(place);
  }
  // "=" has to count as "+", the same key without Shift: 100 becomes 150, 200 and then 150 again.
  // Were it ignored, the three keys would end at 100.
  await userEvent.keyboard('+=-');
  await expect.poll(percentage).toBe('150٪');
  await userEvent.keyboard('0');
  await expect.poll(percentage).toBe('100٪');
  await screen.getByRole('button', { name: 'گزینه‌های تصویر' }).click();
  await screen.getByRole('menuitem', { name: 'تمام‌صفحه' }).click();
  await userEvent.keyboard('{Escape}');
  // The host hears of the full screen once when it begins and once when it ends. The second call
  // comes from the first Escape, which must leave the dialog open.
  await expect
    .poll(() => hub.hostCalls)
    .toEqual([true, false].map((is) => ['zelvora/platform', 'galleryImmersive', is]));
  await expect.element(screen.getByRole('dialog')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await closed;
});

test('one photo has nothing beside it', async () => {
  const { screen, part } = await openGallery({ product: productWith('a') });
  await expect.element(screen.getByRole('img', { name: 'عکس a، تصویر 1 از 1' })).toBeVisible();
  // The pattern is tied to the start of the name, so it finds thumbnails and the arrow to the next
  // photo, but not the button for the options, whose name only ends with that word.
  expect(screen.getByRole('button', { name: /^تصویر/ }).elements()).toEqual([]);
  expect(part('gallery-position')).toBeNull();
});

test('a thumbnail is fetched when it comes into view', async () => {
  const { screen, part } = await openGallery({ product: productWith('abcdefghijkl') });
  // The count is 0 for a thumbnail that is there but still empty, and undefined for one that is
  // missing. The check for 0 below therefore also proves that the twelfth has its place in the
  // row.
  const pictures = (at: number) => part(`gallery-thumbnail-${at}`)?.childElementCount;
  await expect.poll(() => pictures(0)).toBe(1);
  // With 68 px from one thumbnail to the next, the twelfth begins at 11 × 68 = 748 px, far outside
  // a screen 360 px wide.
  expect(pictures(11)).toBe(0);
  await screen.getByRole('button', { name: 'تصویر 12', exact: true }).click();
  await expect.poll(() => pictures(11)).toBe(1);
});

test('without photos nothing opens', async () => {
  const { stack, closed } = await openGallery({ product: productWith('') });
  await closed;
  expect(stack.canPop).toBe(false);
});

test('the photo in view stays there when the shop arranges them anew, and newer ones come last', async () => {
  const { screen, renew, position } = await openGallery({ product: productWith('ab'), initialIndex: 1 });
  await expect.poll(position).toBe('2 از 2');
  // A product that has no photos for a moment must not make the gallery forget that b was in view.
  // The next renewal follows without a wait.
  renew(productWith('', { images: [] }));
  renew(productWith('cba', { name: 'رلهٔ تازه' }));
  await expect.poll(position).toBe('2 از 3');
  // The position alone would read the same with another photo in second place; the name of the
  // image proves that it is b.
  await expect.element(screen.getByRole('img', { name: 'عکس b، تصویر 2 از 3' })).toBeVisible();
});

test('a photo that comes into view because another has gone is not enlarged like that one', async () => {
  const captured = (mark: string) =>
    photo(mark, { source_product_id: 7, file_identity: { photo_id: mark.repeat(24) } });
  // Each letter yields the same photo_id every time, so a photo that remains after a renewal can
  // be recognised as the same one.
  const withPhotos = (marks: string) => productWith('', { images: [...marks].map(captured) });
  const { renew, position, percentage } = await openGallery({ product: withPhotos('abc'), initialIndex: 1 });
  await expect.poll(position).toBe('2 از 3');
  // First b goes and c moves into its place at the same index; then c goes too and a is left. A
  // single photo shows no position, hence undefined.
  for (const [left, place] of [
    ['ac', '2 از 2'],
    ['a', undefined],
  ] as const) {
    // The zoom is raised anew in each round, since the renewal before has set it back to 100.
    // Without that the second round would prove nothing.
    await userEvent.keyboard('+');
    await expect.poll(percentage).toBe('150٪');
    renew(withPhotos(left));
    await expect.poll(percentage).toBe('100٪');
    expect(position()).toBe(place);
  }
});

test('a finger turns the pages, hides the controls and then pushes the gallery away', async () => {
  const { screen, closed, position, part } = await openGallery({ product: productWith('abc') });
  await expect.poll(position).toBe('1 از 3');
  await swipe(120, 4);
  await expect.poll(position).toBe('2 از 3');
  // So far that the next photo is in the middle before the finger has gone.
  await swipe(240, 4, 80);
  await expect.poll(position).toBe('3 از 3');
  // While the controls are shown, this pull leaves the gallery open. The same pull at the end of
  // the test, with the controls hidden, closes it.
  await swipe(0, 200);
  const close = screen.getByRole('button', { name: 'بستن تصاویر' });
  await expect.element(close).toBeVisible();
  await tap(...middle);
  await expect.element(close).not.toBeInTheDocument(); // for whoever looks for a control
  // Otherwise the next touch could count as the second half of a double tap.
  await rest(doubleTapMs);
  // Too little: it comes back.
  const finger = new TestFinger();
  await finger.down(...middle);
  await finger.move(0, 60, 3);
  // The frame around the canvas follows the finger one to one. The browser writes the "0 60px"
  // that was set as "0px 60px".
  await expect.poll(() => part('gallery-canvas')?.parentElement?.style.translate).toBe('0px 60px');
  // The finger stands still before it leaves, so that the release has a distance but no speed.
  await rest(200);
  await finger.up();
  // At rest the frame clears the style altogether instead of setting it to zero.
  await expect.poll(() => part('gallery-canvas')?.parentElement?.style.translate).toBe('');
  await swipe(0, 200);
  await closed;
});

test('a finger that taps on where a report was closed leaves the photo below as it is', async () => {
  // judgeTaps begins at once; what it returns runs when the test ends.
  onTestFinished(judgeTaps());
  const { screen, stack, part, position, percentage } = await openGallery({ product: productWith('ab') });
  void showDialog(stack, {
    label: 'گزارش',
    view: (route) => (
      <Button style={{ blockSize: 300 }} onClick={() => route.close()}>
        بستن
      </Button>
    ),
  });
  // Without exact, this name would also match the button that closes the gallery, which begins
  // with the same word.
  const close = screen.getByRole('button', { name: 'بستن', exact: true });
  const controls = screen.getByRole('button', { name: 'بستن تصاویر' });
  const finger = new HastyFinger();
  await expect.element(close).toBeVisible();
  await finger.tap(close);
  await expect.element(close).not.toBeInTheDocument();
  // Both taps land where the button was, each within the 400 ms in which a tap can still belong to
  // the one before.
  for (const after of [200, 250]) await finger.again(after);
  await rest(doubleTapMs);
  // One set of controls and 100 percent: the late taps neither hid the controls nor enlarged the
  // photo.
  expect([controls.elements().length, percentage()]).toEqual([1, '100٪']);
  // The counterpart: after the pause, the same finger on the photo itself hides the controls with
  // one tap and enlarges with a second one 200 ms later.
  await finger.tap(part('gallery-image-0') as HTMLElement);
  await expect.poll(() => controls.elements()).toHaveLength(0);
  await finger.again(200);
  await expect.poll(percentage).toBe('250٪');
  expect(position()).toBe('1 از 2');
});

test('on a tablet the second of two quick taps takes back the pins, the bookmark and the full screen', async () => {
  onTestFinished(judgeTaps());
  // Registered before the size changes, so that the following tests get the narrow screen back
  // even if this one fails.
  onTestFinished(() => page.viewport(360, 780));
  // From 600 px on the gallery no longer fills the screen by itself, so the full screen becomes
  // something to switch.
  await page.viewport(820, 780);
  const { screen } = await openGallery({ product: productWith('a', { id: 8 }) });
  const finger = new HastyFinger();
  for (const [off, on] of [
    ['نمایش نقشهٔ پین‌ها', 'پنهان‌کردن نقشهٔ پین‌ها'],
    ['افزودن به تصاویر دلخواه', 'حذف از تصاویر دلخواه'],
    ['تمام‌صفحه', 'خروج از تمام‌صفحه'],
  ] as const) {
    // The name for entering the full screen is contained in the one for leaving it, so only an
    // exact match tells them apart.
    const button = (name: string) => screen.getByRole('button', { name, exact: true });
    await finger.tap(button(off));
    await expect.element(button(on)).toBeVisible();
    // «Hide, pressed» would mean that it is hidden.
    await expect.element(button(on)).not.toHaveAttribute('aria-pressed');
    await finger.again(200);
    await expect.element(button(off)).toBeVisible();
  }
});

test('two fingers enlarge the photo, one moves it then, and the pages stay', async () => {
  const { position, percentage, part } = await openGallery({ product: productWith('abc') });
  await expect.poll(position).toBe('1 از 3');
  await spreadFingers(390);
  await expect.poll(percentage).toBe('200٪');
  // Only whether the transform changes matters here, not its numbers, which depend on the size of
  // the photo.
  const scene = () =>
    part('gallery-image-0')?.querySelector<HTMLElement>('[style*="scale"]')?.style.transform;
  const before = scene();
  await swipe(60, 30);
  await expect.poll(scene).not.toBe(before);
  expect([position(), percentage()]).toEqual(['1 از 3', '200٪']);
  // From there, two taps lead back.
  await rest(doubleTapMs);
  // On an enlarged photo a double tap leads back to 100, whereas on one at 100 it enlarges.
  await doubleTap(...middle);
  await expect.poll(percentage).toBe('100٪');
});

test('a button acts once, the moment a finger touches it', async () => {
  const { screen, hub, percentage } = await openGallery({ product: productWith('abc') });
  const button = screen.getByRole('button', { name: 'بزرگ‌نمایی' });
  await expect.element(button).toBeVisible();
  // 20 px in from the corner, so that the finger lands on the button and not on its edge.
  const { x, y } = button.element().getBoundingClientRect();
  const finger = new TestFinger();
  await finger.down(x + 20, y + 20);
  // Checked while the finger is still down: the button has not waited for the release.
  await expect.poll(percentage).toBe('150٪');
  await finger.up();
  await button.click();
  // Had the release acted as well, this click would have led to 250, and there would be three cues
  // instead of two.
  await expect.poll(percentage).toBe('200٪');
  expect(hub.cues).toEqual(['select', 'select']);
});

test('what is offered for a photo is that of the photo: a thumbnail brings it up first', async () => {
  const { screen, hub, position } = await openGallery({ product: productWith('ab') });
  const names = () =>
    screen
      .getByRole('menuitem')
      .elements()
      .map((item) => item.textContent);
  await screen.getByRole('button', { name: 'گزینه‌های تصویر' }).click();
  await expect
    .poll(names)
    .toEqual([
      ...['افزودن به تصاویر دلخواه', 'تمام‌صفحه', 'اندازهٔ متناسب', 'اندازهٔ اصلی (۱:۱)', 'بزرگ‌نمایی'],
      ...['کوچک‌نمایی', 'تلاش دوباره برای تصویر', 'دریافت کارت کالا', 'اشتراک کارت کالا'],
      ...['کپی پیوند', 'اشتراک پیوند', 'گزارش اشکال تصویر'],
    ]);
  await screen.getByRole('menuitem', { name: 'افزودن به تصاویر دلخواه' }).click();
  // The favourite is kept under the path of the upload, without a host.
  expect([...hub.stored]).toEqual([['gallery.localPhotoFavorites', ['upload/2024/05/a.jpg']]]);

  // This menu belongs to a photo that is not in view, so it offers to show it and leaves out zoom
  // and full screen. It also still offers to add a favourite, though the first photo is one by
  // now.
  await screen.getByRole('button', { name: 'تصویر 2' }).click({ button: 'right' });
  await expect
    .poll(names)
    .toEqual([
      ...['نمایش تصویر', 'افزودن به تصاویر دلخواه', 'تلاش دوباره برای تصویر', 'دریافت کارت کالا'],
      ...['اشتراک کارت کالا', 'کپی پیوند', 'اشتراک پیوند', 'گزارش اشکال تصویر'],
    ]);
  // Opening the menu turns no page; only the choice of an entry does, as the last line of the test
  // shows.
  expect(position()).toBe('1 از 2');
  await screen.getByRole('menuitem', { name: 'گزارش اشکال تصویر' }).click();
  const report = screen.getByRole('dialog', { name: 'گزارش اشکال تصویر' });
  await expect.element(report).toBeVisible();
  // Its outcome will be told where a screen reader already listens.
  await expect.element(report.getByRole('status')).toBeEmptyDOMElement();
  expect(position()).toBe('2 از 2');
});

test('a photo from elsewhere can be looked at, but neither shared nor reported', async () => {
  const images = [{ src: 'https://elsewhere.example/a.jpg' }];
  const { screen, stack } = await openGallery({ product: productWith('', { images }) });
  await expect.element(screen.getByRole('button', { name: 'گزینه‌های تصویر' })).toBeVisible();
  for (const name of ['اشتراک تصویر', 'گزارش اشکال تصویر'])
    expect(screen.getByRole('button', { name }).elements()).toEqual([]);
  await tap(...middle);
  // "{Shift>}" holds the key down until "{/Shift}", so F10 arrives as Shift+F10, the keyboard's
  // way to a context menu.
  await userEvent.keyboard('f{Shift>}{F10}{/Shift}');
  await expect.element(screen.getByRole('menuitem', { name: 'تمام‌صفحه' })).toBeVisible();
  expect(screen.getByRole('menuitem', { name: /دلخواه|پیوند|کارت/ }).elements()).toEqual([]);
  expect(stack.routes).toHaveLength(3);
});

test('the pins of the board on the photo lie over it, until another board is shown', async () => {
  // Only a names a product whose board has pins; b has none to show.
  const images = [photo('a', { source_product_id: 8 }), photo('b')];
  const { screen, part } = await openGallery({ product: productWith('', { images }) });
  await screen.getByRole('button', { name: 'نمایش نقشهٔ پین‌ها' }).click();
  await expect.poll(() => part('gallery-pin-grid')).not.toBeNull();
  await screen.getByRole('button', { name: 'VCC, 1' }).click();
  const sheet = screen.getByRole('dialog', { name: 'پین‌های قطعه' });
  await expect.element(sheet.getByRole('button', { name: 'پین‌آوت برد' })).toBeVisible();
  // Escape closes just the sheet, since the gallery ignores keys while another route lies over it.
  // The click on the next photo needs the gallery to be still open.
  await userEvent.keyboard('{Escape}');
  await expect.element(sheet).not.toBeInTheDocument();
  await screen.getByRole('button', { name: 'تصویر بعدی' }).click();
  await expect.poll(() => part('gallery-pin-grid')).toBeNull();
  expect(screen.getByRole('button', { name: /پین/ }).elements()).toEqual([]);
});
