/*
 * Shows the inline gallery in a box 360 pixels wide in a real browser and works it by finger,
 * keyboard and menu. One helper mounts it and hands back a function that puts another product in
 * place, which lets a test play what the shop tells later; each request for the large gallery
 * lands in a list. Photos load and strips move in their own time, so checks mostly poll, and
 * several claims that nothing changed come after a fixed rest.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Product } from '../../../domain/product.ts';
import { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { WithValue } from '../../../toolkit/controls/test-value.testing.tsx';
import { rest, TestFinger } from '../../../toolkit/gestures/test-finger.testing.ts';
import { openPage, photo, productWith, spreadFingers } from './gallery-scene.testing.tsx';
import { InlineGallery, type InlineGalleryProps } from './inline-gallery.tsx';
import '../../../design/theme/theme.css';

/** `isListed`: of the first product only so much is known as a list tells. */
async function openProductPage(
  product: Product,
  more: Partial<InlineGalleryProps> = {},
  { isListed = false } = {},
) {
  const opened: (readonly [number, boolean])[] = [];
  // Each render puts the present setter here. The function returned at the end looks it up only
  // when it is called, so a test that took it early still reaches the latest one.
  let renew: (product: Product) => void = () => undefined;
  const page = await openPage(
    <WithValue start={product}>
      {(shown, change) => {
        renew = change;
        // The owner stays that of the first product and the generation stays 0, so a renewed
        // product is reconciled with the photos on view instead of starting again at the first.
        // With `isListed`, only the very first product object counts as incomplete. `more` stands
        // last and wins over the props before it.
        return (
          <div style={{ inlineSize: 360 }}>
            <InlineGallery
              product={shown}
              photoOwner={product.id}
              generation={0}
              tablet={false}
              height={undefined}
              current
              complete={!isListed || shown !== product}
              productFor={() => undefined}
              photoStage={() => undefined}
              reloadPhotos={async () => undefined}
              reloadProduct={async () => product}
              openGallery={(_, index, openOptions) => opened.push([index, openOptions])}
              {...more}
            />
          </div>
        );
      }}
    </WithValue>,
  );
  const { screen } = page;
  // Labels count from 1 and the entries in `opened` from 0: a tap on the second photo gives [1,
  // false].
  const photo = (place: string) => screen.getByRole('button', { name: `تصویر ${place}؛ بزرگ‌نمایی` });
  return { ...page, opened, photo, renew: (next: Product) => renew(next) };
}

test('photos are turned by finger and by thumbnail; a touch on one shows it large', async () => {
  const { screen, hub, opened, photo } = await openProductPage(productWith('abc'));
  await photo('1 از 3').click();
  await rest(100);
  const finger = new TestFinger();
  // The finger moves to the right and the second photo comes, since the strip runs from right to
  // left.
  await finger.down(60, 150);
  await finger.move(250, 0, 4);
  await finger.up();
  const second = screen.getByRole('button', { name: 'تصویر 2', exact: true });
  await expect.element(second).toHaveAttribute('aria-current', 'true');
  await photo('2 از 3').click();
  await screen.getByRole('button', { name: 'تصویر 3', exact: true }).click();
  await photo('3 از 3').click({ button: 'right' });
  await screen.getByRole('menuitem', { name: 'گزینه‌های تصویر' }).click();
  expect(opened).toEqual([
    [0, false],
    [1, false],
    [2, true],
  ]);
  // Two taps and the press on a thumbnail give three cues; the fourth belongs to the menu. Turning
  // by finger goes through `turned`, which gives none.
  expect(hub.cues).toEqual(Array(4).fill('select'));
});

test('a thumbnail that failed is asked for again by a button beside its own, which leads to the photo too', async () => {
  const { screen, server, renew } = await openProductPage(productWith('a'));
  const lost = 'https://media.zelvora.example/2024/05/c.jpg';
  // The failure has to be set before the product is renewed, because the thumbnail is asked for as
  // soon as it appears.
  server.answer(lost, { status: 404 });
  renew(productWith('abc'));
  const again = screen.getByRole('button', { name: 'تلاش مجدد برای بارگیری تصویر' });
  await expect.element(again).toBeVisible();
  // A button inside a button is not valid HTML, so the one for trying again must stand beside the
  // thumbnail's.
  expect(document.querySelector('button button')).toBeNull();
  const asked = () => server.asked.filter((url) => url === lost).length;
  const before = asked();
  // One Tab from the thumbnail must reach the button for trying again. The count was taken before,
  // as the first failed request is already in it.
  screen.getByRole('button', { name: 'تصویر 3', exact: true }).element().focus();
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.poll(asked).toBeGreaterThan(before);
  await expect
    .element(screen.getByRole('button', { name: 'تصویر 3', exact: true }))
    .toHaveAttribute('aria-current', 'true');
});

test('two fingers enlarge a photo, which a finger then moves instead of turning to the next', async () => {
  const { screen, photo, opened } = await openProductPage(productWith('ab'));
  const first = photo('1 از 2');
  await expect.element(first).toBeVisible();
  await spreadFingers(150);
  // The scale and the shift are both in the style of the button's first child, so one string shows
  // enlarging as well as moving.
  const scene = () => first.element().firstElementChild?.getAttribute('style') ?? '';
  await expect.poll(scene).toMatch(/scale\(2\)/);
  const before = scene();
  const finger = new TestFinger();
  await finger.down(60, 150);
  await finger.move(250, 0, 4);
  await finger.up();
  await expect.poll(scene).not.toBe(before);
  // Leaves time for a turn that should not come: while the photo is zoomed, the pager gets
  // `dragBy` 'nobody'.
  await rest(300);
  const thumbnail = (at: number) => screen.getByRole('button', { name: `تصویر ${at}`, exact: true });
  await expect.element(thumbnail(1)).toHaveAttribute('aria-current', 'true');
  expect(opened).toEqual([]);
  // Another photo begins as it is, and so does this one when it comes back.
  await thumbnail(2).click();
  await expect.element(thumbnail(2)).toHaveAttribute('aria-current', 'true');
  // Leaving a photo changes its `active`, which resets the zoom; on return no scale may be left.
  await thumbnail(1).click();
  await expect.poll(scene).not.toMatch(/scale/);
});

// Two photos bring a row of thumbnails that takes 70 from a pane: 300 - 70 = 230, while 100 - 70 =
// 30 is raised to the least height, 120. A tablet without a pane height sets no limit, and the
// photo is as high as the box is wide.
test.each([
  ['a phone', {}, 313],
  ['a tablet', { tablet: true }, 360],
  ['a pane', { tablet: true, height: 300 }, 230],
  ['a low pane', { tablet: true, height: 100 }, 120],
])('on %s the photo is as high as it should be', async (_, layout, height) => {
  const { photo } = await openProductPage(productWith('ab'), layout);
  await expect.element(photo('1 از 2')).toBeVisible();
  expect(Math.round(photo('1 از 2').element().getBoundingClientRect().height)).toBe(height);
});

test('what the shop tells of the photos later moves nothing, and leaves the view of the one that is shown', async () => {
  const { photo: shown, renew, stack } = await openProductPage(productWith('a'), {}, { isListed: true });
  await expect.element(shown('1 از 1')).toBeVisible();
  const view = shown('1 از 1').element();
  const page = document.querySelector<HTMLElement>('[style*="360px"]');
  const height = () => page && Math.round(page.getBoundingClientRect().height);
  const before = height();
  // 313 is the photo alone on a phone. The list is not complete yet, so room for the row is held
  // although there is just one photo.
  expect(before).toBeGreaterThan(313);
  const captured = (marks: string) =>
    productWith('', {
      images: [...marks].map((mark) =>
        photo(mark, { source_product_id: 7, file_identity: { photo_id: mark.repeat(24) } }),
      ),
    });
  renew(captured('ab'));
  await expect.element(shown('1 از 2')).toBeVisible();
  // The same element must remain, for a new one would load the photo again and lose its zoom.
  expect([shown('1 از 2').element() === view, height()]).toEqual([true, before]);
  renew(captured('a'));
  await expect.element(shown('1 از 1')).toBeVisible();
  expect(height()).toBe(before);
  // A page that covers this one and goes away again must not make the room close either.
  const cover = stack.open({ view: () => null });
  await expect.poll(() => cover.isSettled).toBe(true);
  cover.close();
  await cover.closed;
  await rest(100);
  expect(height()).toBe(before);
  // Where nobody sees it, the room for more photos closes.
  if (page) page.style.marginBlockStart = '-800px';
  await expect.poll(height).toBe(313);
});

test('a photo that the shop has taken away leaves when it is no longer being prepared', async () => {
  const captured = (mark: string) =>
    photo(mark, { source_product_id: 7, file_identity: { photo_id: mark.repeat(24) } });
  // `photo` is the imported builder here, which is why the finder from the helper is taken as
  // `shown` below.
  const withPhotos = (marks: string) => productWith('', { images: [...marks].map(captured) });
  const inPreparation = new Set(['b']);
  const {
    hub,
    photo: shown,
    renew,
  } = await openProductPage(withPhotos('ab'), {
    // The identity repeats the mark 24 times, so the first character of `captureId` tells which
    // photo it is.
    photoStage: ({ captureId }) =>
      inPreparation.has(captureId[0] ?? '') ? ProductPhotoStage.processing : undefined,
  });
  await expect.element(shown('1 از 2')).toBeVisible();
  renew(withPhotos('a'));
  await rest(100);
  await expect.element(shown('1 از 2')).toBeVisible();
  // React does not see a change inside a Set. Only the notice from the hub has the stages read
  // again, and the render that follows reconciles the list and drops the second photo.
  inPreparation.clear();
  hub.notifyListeners();
  await expect.element(shown('1 از 1')).toBeVisible();
});

test('without photos the page says what is known of them', async () => {
  const asked = await openProductPage(productWith(''));
  await expect.element(asked.screen.getByText('عکس هنوز آماده نیست')).toBeVisible();
  // The first page has to go, or its text would still be found when the second is searched.
  await asked.screen.unmount();
  const missing = await openProductPage(productWith('', { photo_status: 'none' }), { height: 700 });
  await expect.element(missing.screen.getByRole('button').first()).toBeVisible();
  expect(missing.screen.getByText('عکس هنوز آماده نیست').elements()).toEqual([]);
});
