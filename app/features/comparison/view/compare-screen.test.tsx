/*
 * Tests the comparison page in a real browser, from a hub built on the test platform. `start`
 * makes and initialises the hub and registers its clean-up; `open` then puts the page above a
 * plain store page. The tests cover products that can't be found, a long name in a narrow column,
 * and keyboard focus beside the other parts of the table. Anything the hub should find in the
 * preferences must be written before `start`.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { WholeAppState } from '../../../app-state/whole-app-state.testing.ts';
import { WorkerPictureDecoder } from '../../../data/images/picture-decoder.ts';
import { PublicImages } from '../../../data/images/public-images.ts';
import { StoreRepository } from '../../../data/store-repository.ts';
import { ZvPhotoScope } from '../../../design/photos/photo-scope.tsx';
import { Product } from '../../../domain/product.ts';
import {
  type BrowserTestPlatform,
  createBrowserTestPlatform,
} from '../../../platform/browser-test-platform.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { CompareScreen } from './compare-screen.tsx';
import '../../../design/theme/theme.css';

async function start({ platform, dispose }: BrowserTestPlatform) {
  const hub = new WholeAppState(new StoreRepository(platform), { platform });
  // Registered before `initialize`, so the clean-up also runs if that fails. The repository goes
  // before the platform it was built on.
  onTestFinished(() => {
    hub.repository.dispose();
    dispose();
  });
  await hub.initialize();
  return hub;
}

async function open(hub: AppState, device?: TestDevice) {
  const { platform } = hub;
  const images = new PublicImages(platform, new WorkerPictureDecoder());
  const page = await renderPage('store', device, (pages) => (
    <TestHub hub={hub}>
      <ZvPhotoScope images={images} channels={platform.channels}>
        {pages}
      </ZvPhotoScope>
    </TestHub>
  ));
  // The store page stays underneath, so there is something to return to when the comparison is
  // left.
  page.stack.open({ view: () => <CompareScreen /> });
  return page;
}

test('products are compared by all that any of them tells; one that the shop has not can only be taken away', async () => {
  const phone = await createBrowserTestPlatform({ shop: true });
  const nowhere = 999_999_999;
  // Stored before the hub starts, so the unknown product is already in the comparison and takes
  // the first column.
  await phone.platform.preferences.setStringList('catalog.comparison', [String(nowhere)]);
  const hub = await start(phone);
  const [first, second] = hub.products;
  if (!first || !second) throw new Error('The sample shop is empty');
  for (const product of [first, second]) expect(hub.addToComparison(product)).toBe(true);

  const { screen, stack } = await open(hub);
  await expect.element(screen.getByText('کالا در دسترس نیست')).toBeVisible();
  // The unknown product shows a dash, followed by the codes of the other two in the order they
  // were added.
  await expect
    .element(screen.getByRole('row', { name: /^کد کالا/ }))
    .toHaveTextContent(`کد کالا—${first.sku}${second.sku}`);
  for (const { name } of [first, second])
    await expect.element(screen.getByRole('columnheader', { name, exact: true })).toBeVisible();
  // Only their details tell the specifications.
  await expect.poll(() => screen.getByRole('row').all().length).toBeGreaterThan(4);

  const remove = screen.getByRole('button', { name: 'حذف از مقایسه' });
  // The first button belongs to the unknown product, which must be removable although nothing is
  // known of it.
  await remove.first().click();
  await expect.element(screen.getByText('کالا در دسترس نیست')).not.toBeInTheDocument();
  // Each removal moves the next product to the front, so the first button is pressed twice more.
  for (let left = 2; left > 0; left--) await remove.first().click();
  expect(hub.comparisonIds).toEqual([]);
  await screen.getByRole('button', { name: 'دیدن محصولات' }).click();
  await expect.element(screen.getByText('store')).toBeVisible();
  // The comparison page has left the stack, and the store shows the tab of products.
  expect([hub.tab, stack.canPop]).toEqual([1, false]);
});

test('a long part number does not run into the next product', async () => {
  const hub = await start(await createBrowserTestPlatform());
  const product = new Product({ id: 1, name: 'مبدل سطح ولتاژ SN74LVC8T245PWRQ1AUTOMOTIVE' });
  hub.loadProduct = async () => product;
  expect(hub.addToComparison(product)).toBe(true);
  const { screen } = await open(hub);
  const name = screen.getByRole('button', { name: /^مبدل/ });
  await expect.element(name).toBeVisible();
  const button = name.element();
  const column = button.closest('th');
  // Content wider than the button's own box would be text running out of it.
  expect(button.scrollWidth).toBeLessThanOrEqual(button.clientWidth);
  // If the button stood in no header cell, the limit would be 0 and the check would fail.
  expect(button.clientWidth).toBeLessThanOrEqual(column?.clientWidth ?? 0);
});

// At 1.6, text of 14 points comes to 22.4, past the 19 at which the page switches to its layout
// for large text; at 1 it stays below.
test.each([1, 1.6])(
  'going back by keys, one sees all of each control, with text %s times as large',
  async (scale) => {
    const hub = await start(await createBrowserTestPlatform());
    const names = ['رله', 'خازن', 'دیود', 'مقاومت'];
    const products = names.map((name, at) => new Product({ id: at + 1, name: `${name} برای بردهای آموزشی` }));
    hub.loadProduct = async (id) => products.find((product) => product.id === id) as Product;
    for (const product of products) hub.addToComparison(product);
    const { screen, stack } = await open(hub, new TestDevice({ scaleText: (points) => points * scale }));
    // Positions are measured below, so the page must have finished arriving first.
    await expect.poll(() => stack.top.phase).toBe('shown');
    const remove = screen.getByRole('button', { name: 'حذف از مقایسه' });
    await expect.element(remove.last()).toBeVisible();
    (remove.last().element() as HTMLElement).focus();
    const hidden: (string | null)[] = [];
    // Each product has two buttons, its name and its removal, so four products take 8 steps
    // backwards from the last one.
    for (let steps = 2 * names.length; steps > 0; steps--) {
      const control = document.activeElement as HTMLElement;
      const { left, right, top } = control.getBoundingClientRect();
      // Probes one pixel inside the left and right edges, 20 pixels below the top. If something
      // else lies over either point, the nearest button there is not the focused one.
      const isSeen = [left + 1, right - 1].every(
        (x) => document.elementFromPoint(x, top + 20)?.closest('button') === control,
      );
      // Collects names rather than failing at once, so the final assertion lists every hidden
      // control. Icon buttons have no text and give their label.
      if (!isSeen) hidden.push(control.textContent || control.ariaLabel);
      await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
    }
    expect(hidden).toEqual([]);
  },
);
