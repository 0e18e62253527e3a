/*
 * Opens a ReferenceScreen on the store's page stack and clicks through a framed document. Links
 * that lead out must raise the warning and leave the document in place, while its own next page
 * still opens.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { Uri } from '../../../base/uri.ts';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';
import { ReferenceScreen } from './reference-screen.tsx';

test('a maker’s document is read in the application, and nothing in it leads out', async () => {
  const { screen, stack } = await openStore();
  const uri = Uri.https('docs.reference.example', '/camera/guide.pdf');
  const route = stack.open({ view: () => <ReferenceScreen uri={uri} title="مرجع محصول" /> });
  const frame = page.frameLocator(page.getByTitle('مرجع محصول'));
  await frame.getByText('آزمایش نمایشگر').click();
  // The text says that the page's program has not run, as the state asks for `scripts: false`. The
  // click waits for the text, so it serves as the check.
  await frame.getByText('برنامهٔ صفحه اجرا نشده است.').click();
  const refused = screen.getByText('این پیوند خارج از مرجع فعلی است.');
  for (const name of ['سایت دیگر', 'سایت دیگر پس از یک گام', 'حساب در همین سایت', 'حساب فروشگاه']) {
    // The document has stayed when its next link is there.
    await frame.getByRole('link', { name, exact: true }).click();
    await expect.element(refused).toBeVisible();
  }
  await frame.getByRole('link', { name: 'پنجرهٔ دیگر' }).click();
  await frame.getByRole('link', { name: 'صفحهٔ بعد' }).click();
  await frame.getByText('ادامهٔ راهنما.').click();
  await screen.getByRole('button', { name: 'بستن مرجع' }).click();
  expect(route.isActive).toBe(false);
});
