/*
 * Opens the large code of a product in a test page and follows it from the first touch to the
 * closing one, then checks the codes of models and the links that are refused. openSheet() builds
 * the product and gathers the feedback cues in a list, so a test can compare what was felt with
 * what was shown.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../../base/build-settings.ts';
import { Uri } from '../../../base/uri.ts';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { Product } from '../../../domain/product.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { productQrLink } from '../product-qr-link.ts';
import { readQr } from '../read-qr.testing.ts';
import { GalleryProductQr } from './gallery-product-qr.tsx';
import { showGalleryProductQr } from './show-gallery-product-qr.tsx';
import '../../../design/theme/theme.css';

const part = (key: string) => document.querySelector<HTMLElement>(`[data-key="${key}"]`);

/**
 * The product has id 7 unless `json` says otherwise. `show` takes the link separately, so that a
 * test can pass one that does not belong to the product.
 */
async function openSheet(json: ConstructorParameters<typeof Product>[0]) {
  const page = await renderPage('صفحهٔ محصول', undefined, (pages) => <ZvToastHost>{pages}</ZvToastHost>);
  const cues: unknown[] = [];
  const product = new Product({ id: 7, name: 'برد آردوینو UNO', ...json });
  const show = (link: Uri) => showGalleryProductQr(page, product, link, (cue) => cues.push(cue));
  return { ...page, cues, show, link: productQrLink(product) };
}

test('the code of a product opens large, shrinks with a touch and closes with the next', async () => {
  const { screen, stack, device, cues, show, link } = await openSheet({ sku: '00412', is_in_stock: true });
  // This can be awaited without touching the page: a foreign link returns before any cue or
  // dialog.
  await show(Uri.https(buildSettings.qrHost, '/p/00411')); // the code that it had before
  expect([stack.routes.length, cues]).toEqual([1, []]);

  // Not awaited yet, because the promise ends with the dialog, and that closes only after the
  // touches below.
  const closed = show(link);
  const panel = () => part('gallery-qr-panel');
  await expect.poll(() => panel()?.offsetWidth).toBe(268); // all that a narrow phone has room for
  const canvas = panel()?.querySelector('canvas');
  const picture = canvas?.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height);
  if (!picture) throw new Error('There is no code');
  expect(await readQr(picture)).toEqual([link.toString()]);
  // In stock, but without a price.
  await expect.element(screen.getByText('موجودی')).toBeVisible();
  await screen.getByRole('button', { name: 'کپی پیوند کالا' }).click();
  await expect.poll(() => device.clipboard).toBe(link.toString());

  await screen.getByRole('button', { name: 'کوچک‌کردن کد QR' }).click();
  await expect.poll(() => panel()?.offsetWidth).toBe(148);
  await screen.getByRole('button', { name: 'بازگشت به تصویر کالا' }).click();
  await closed;
  // The three cues are for opening, shrinking and closing; the refused link and the copying add
  // none.
  expect([stack.routes.length, cues]).toEqual([1, ['select', 'select', 'select']]);
});

test('a product with models shows their codes', async () => {
  // No code of its own is given here, so the details list what cardCodes() finds in the models.
  const { screen, show, link } = await openSheet({
    type: 'variable',
    variations: [
      { id: 8, parent_id: 7, sku: 'A-8' },
      { id: 9, parent_id: 7, sku: 'A-9' },
    ],
  });
  void show(link);
  await expect.element(screen.getByText('کد مدل‌ها')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'کد کالا A-9' })).toBeVisible();
});

test('a link that no scanner would take is not drawn', async () => {
  // The second link is too long whatever the host is: its fixed parts alone make 8 + 9 + 170 = 187
  // characters, above the limit of 180.
  const links = [
    Uri.https(buildSettings.qrHost, '/other'),
    Uri.https(buildSettings.storeHost, `/product/${'a'.repeat(170)}`),
  ];
  await renderPage(
    links.map((link) => <GalleryProductQr key={link.path} link={link} side={100} data-key={link.path} />),
  );
  for (const { path } of links) {
    // A missing element would give undefined in the first place, so null also proves that the part
    // was rendered, with an icon instead of a canvas.
    expect([part(path)?.querySelector('canvas'), part(path)?.querySelector('svg') !== null]).toEqual([
      null,
      true,
    ]);
  }
});
