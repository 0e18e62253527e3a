/*
 * Puts one file of 48,000 products through the real reading, question and preview in a rendered
 * page. The phone is a stub that hands out the bytes once and null from then on. The steps build
 * on each other: the dialog is confirmed, the list looked at, and then three searches run in the
 * same preview.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { PortableCatalog } from '../../../domain/portable-catalog.ts';
import { PortableProduct } from '../../../domain/portable-product.ts';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { PageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { longestReadAtOnce, writeCatalog } from '../catalog-files.ts';
import { ZvCatalogInbox } from './catalog-inbox.tsx';
import '../../../toolkit/base.css';

test('the largest catalog is read beside the page, looked at and searched', async () => {
  // The first product has no code and the others have K-2 to K-48000, so both forms of a row
  // occur.
  const rows = Array.from(
    { length: 48_000 },
    (_, at) => new PortableProduct(at + 1, at === 0 ? '' : `K-${at + 1}`, `برد شمارهٔ ${at + 1}`),
  );
  const bytes = await writeCatalog(new PortableCatalog('r', rows));
  // Secures the premise: with a shorter file the rest could pass without the reading of long files
  // ever being tried.
  expect(bytes.length).toBeGreaterThan(longestReadAtOnce);
  const files: Uint8Array[] = [bytes];
  const device = new TestDevice();
  const hub = Object.assign(new ChangeNotifier(), {
    clientSupport: Object.assign(new ChangeNotifier(), { blocksStore: false }),
    auth: { accountSuspension: undefined },
    settings: { welcomed: true },
    platform: {
      device,
      channels: { invoke: async () => files.shift() ?? null, handle: () => () => undefined },
    },
  }) as unknown as AppState;
  // Made here because the page stack and the inbox must share it: the inbox pushes the preview
  // onto the stack that is drawn.
  const navigator = new PageStackController({ view: () => 'فروشگاه' });
  const { screen } = await renderPage(
    <TestHub hub={hub}>
      <PageStack controller={navigator} />
      <ZvCatalogInbox navigator={navigator} enabled />
    </TestHub>,
    device,
  );
  await expect
    .element(screen.getByRole('dialog', { name: 'فهرست دریافتی' }))
    .toMatchTextContent(/48000 کالا و مدل در این فایل است\. منبع فایل تأیید نشده است\./);
  await screen.getByRole('button', { name: 'مشاهدهٔ فهرست' }).click();
  await expect
    .element(screen.getByRole('status'))
    .toMatchTextContent(/^48000 مورد +· +فقط خواندنی +· +منبع تأیید نشده/);
  await expect.element(screen.getByText('شناسهٔ کالا 1', { exact: true })).toBeVisible();
  // Far fewer items than the 48,000 rows show that only a part of the list is in the page.
  expect(screen.getByRole('listitem').elements().length).toBeLessThan(60);

  const search = screen.getByLabelText('جستجوی نام یا کد کالا');
  // A small k and Persian digits have to find the code K-47999, and nothing else.
  await search.fill('k-۴۷۹۹۹');
  await expect.element(screen.getByRole('status')).toMatchTextContent(/^1 مورد/);
  // The expected text includes the invisible direction marks that drawRow sets around the code.
  expect(screen.getByRole('listitem').element().textContent).toBe(
    'برد شمارهٔ 47999کد کالا  \u2066K-47999\u2069  ·  شناسهٔ 47999',
  );
  await search.fill('هیچ');
  await expect.element(screen.getByText('کالایی پیدا نشد')).toBeVisible();
  // A lone blank counts as no search, so all rows come back.
  await search.fill(' ');
  await expect.element(screen.getByRole('status')).toMatchTextContent(/^48000 مورد/);
});
