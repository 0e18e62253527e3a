/*
 * Tests the photo manager in a browser page, from the menu of administration actions to what the
 * dialog says after saving. openMenu opens the store for an account, loads a product and puts
 * PhotoMenu on the page stack as plain buttons; press then works those and the dialog's own
 * buttons by exact name. The tests find things by the labels that people see, so a label changed
 * in the views has to be changed here too.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import type { Product } from '../../../domain/product.ts';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';
import { TestFinger } from '../../../toolkit/gestures/test-finger.testing.ts';
import { listen } from '../../../toolkit/heard.testing.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { freshProfile } from './fresh-profile.testing.ts';
import { photoAdminActions } from './photo-admin-actions.tsx';

function PhotoMenu({
  auth,
  product,
  isStill,
}: {
  auth: AuthController;
  product: Product;
  isStill: () => boolean;
}) {
  // usePageContext is a hook, so the actions have to be made inside a component that the page
  // stack draws.
  const context = usePageContext();
  const [image] = product.images;
  // A product without images leaves image undefined, and target with it; the actions are asked for
  // all the same.
  const target = image && GalleryPhotoTarget.resolve(image, product.id);
  const actions = photoAdminActions(auth, context, isStill, async () => undefined, product, target);
  return actions.map(({ label, onSelected }) => (
    <button key={label} type="button" onClick={onSelected}>
      {label}
    </button>
  ));
}

async function openMenu(account: number, isStill = () => true) {
  const store = await openStore({ account });
  const { hub, stack, screen } = store;
  await freshProfile(hub.auth);
  const { products } = await hub.repository.products(hub.query, 1);
  const listed = products.find(({ hasCardPhoto }) => hasCardPhoto);
  // The listed product serves to find an id. PhotoMenu needs the images, so the product is loaded
  // again with summaries refused; if none on the first page has a card photo, id 0 is asked for.
  const product = await hub.loadProduct(listed?.id ?? 0, { allowSummary: false });
  stack.open({ view: () => <PhotoMenu auth={hub.auth} product={product} isStill={isStill} /> });
  return { ...store, press: (name: string) => screen.getByRole('button', { name, exact: true }).click() };
}

test('a finger takes a photo by its handle to another place, and the shop has the new order after a last question', async () => {
  const { screen, stack, press, hub } = await openMenu(103);
  await press('ترتیب و انتخاب تصاویر');
  // Until the dialog has come in, its handles are on their way.
  await expect.poll(() => [stack.top.kind, stack.top.phase]).toEqual(['dialog', 'shown']);
  // The number in a name is the place of the row, not a mark of the photo. This locator is looked
  // up anew at each use, so after a move it gives the rows in their new order.
  const photos = screen.getByRole('button', { name: /^تصویر [0-9] · / });
  await expect.element(photos.first()).toBeEnabled();
  // A screen reader hears only of news in what it already knows.
  const news = screen.getByRole('dialog').getByRole('status');
  await expect.element(news).toBeEmptyDOMElement();
  // The place number is taken out of the text, as it stays with the row when photos change places;
  // what remains can be compared before and after.
  const before = photos.elements().map((photo) => photo.textContent?.replace(/[0-9]/, ''));
  const heights = photos.elements().map((photo) => photo.closest('li')?.offsetHeight ?? 0);
  const handle = screen.getByRole('button', { name: 'برای جابه‌جایی بکشید' }).first();
  const { x, y, width, height } = handle.element().getBoundingClientRect();
  const finger = new TestFinger();
  // Listening starts before the finger goes down, so that what is said at the drop is among what
  // was heard.
  const heard = listen();
  await finger.down(x + width / 2, y + height / 2);
  // One row height down from the first handle is the second place: index 0 goes to index 1, which
  // is announced as 1 and 2.
  await finger.move(0, heights[0] ?? 0);
  await finger.up();
  await expect.poll(() => heard).toContain('تصویر 1 به جای 2 رفت.');
  const [first, second, ...others] = before;
  await expect
    .poll(() => photos.elements().map((photo) => photo.textContent?.replace(/[0-9]/, '')))
    .toEqual([second, first, ...others]);

  await press('ثبت تغییرها');
  await expect.element(screen.getByText('ترتیب تصاویر تغییر می‌کند.')).toBeVisible();
  await press('تأیید و ثبت');
  await expect.element(screen.getByText('انتخاب تصاویر ثبت شد.')).toBeVisible();
  // After saving, the draft no longer differs from the shop, and the row of actions goes away.
  await expect.element(screen.getByRole('button', { name: 'ثبت تغییرها' })).not.toBeInTheDocument();

  // The end of the session replaces the dialog's body, but the close button is in the title above
  // it and must still work.
  await hub.auth.logout();
  const ended = 'نشست مدیریت تغییر کرد. دوباره دسترسی را بررسی کنید.';
  await expect.element(screen.getByText(ended)).toBeVisible();
  await press('بستن');
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
});

test('photos can be chosen also on a phone held across', async () => {
  // The size is set before the store opens, so that the dialog is laid out in 280 pixels of height
  // from the start. The size for other tests comes back even when this one fails.
  await page.viewport(640, 280);
  onTestFinished(() => page.viewport(360, 780));
  const { screen, press, host } = await openMenu(103);
  await press('ترتیب و انتخاب تصاویر');
  await screen.getByRole('button', { name: 'جابه‌جایی به بعد' }).first().click();
  await expect.element(screen.getByRole('button', { name: 'ثبت تغییرها' })).toBeVisible();
  // The first photo has just gone to place 2, so this chooses the very photo that was moved. The
  // words about the default are part of the button's name, which the next pattern relies on.
  await screen.getByRole('button', { name: /^تصویر 2 · / }).click();
  await expect.element(screen.getByRole('button', { name: /^تصویر 2 · .*تصویر پیش‌فرض/ })).toBeVisible();
  await press('ثبت تغییرها');
  await expect.element(screen.getByRole('group', { name: 'تأیید نهایی' })).toHaveFocus();
  // What came of it is written in the head, which has little room here. No answer comes, however often it is asked for.
  for (let tries = 20; tries > 0; tries--) await host.network.loseNextAnswer('/photos');
  await press('تأیید و ثبت');
  const failure = screen.getByText('نتیجهٔ ثبت مشخص نشد. ابتدا وضعیت سایت را دوباره بخوانید.');
  await expect.element(failure).toBeInViewport({ ratio: 0.9 });
});

test('a photo that failed is asked for again, not chosen', async () => {
  const { screen, press, platform } = await openMenu(103);
  const { http } = platform;
  // The real send is kept, bound to its object, before the spy replaces it; calling http.send
  // inside the mock would come back to the mock itself.
  const send = http.send.bind(http);
  const asked: string[] = [];
  vi.spyOn(http, 'send').mockImplementation(async (request) => {
    if (!/\.webp$/.test(request.url)) return send(request);
    asked.push(request.url);
    throw new Error('Lost');
  });
  await press('ترتیب و انتخاب تصاویر');
  const again = screen.getByRole('button', { name: 'تصویر دریافت نشد؛ تلاش دوباره' });
  await expect.element(again.last()).toBeVisible();
  // Requests may already have been made for several photos, so the count just before the click is
  // what the new request is measured against.
  const before = asked.length;
  await again.last().click();
  await expect.poll(() => asked.length).toBeGreaterThan(before);
  // A click that had also reached the area around the photo could have chosen it, and the changed
  // draft would bring up this button.
  await expect.element(screen.getByRole('button', { name: 'ثبت تغییرها' })).not.toBeInTheDocument();
});

test('nothing opens for a photo that the gallery no longer shows', async () => {
  const { press, stack } = await openMenu(103, () => false);
  // Taken after openMenu, which puts a route of its own on the stack; the number is copied, so
  // later changes to the stack don't alter it.
  const { length } = stack.routes;
  await press('انتخاب به‌عنوان پیش‌فرض');
  expect(stack.routes).toHaveLength(length);
});

test('nobody else is offered anything', async () => {
  const { screen } = await openMenu(101);
  expect(screen.getByRole('button', { name: 'ترتیب و انتخاب تصاویر' }).elements()).toEqual([]);
});
