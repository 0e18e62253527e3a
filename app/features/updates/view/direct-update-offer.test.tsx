/*
 * Plays an offer through the real controller, state and dialog on a scripted phone: a visit
 * begins, the dialog appears, another page covers it and the release is withdrawn beneath. The
 * dialog has to go although it is not on top.
 */
import { expect, test } from 'vitest';
import type { Preferences } from '../../../platform/platform.ts';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { BackgroundUpdateController } from '../background-update-controller.ts';
import { DirectUpdateOffer } from './direct-update-offer.tsx';
import { ScriptedPhone } from './update-screen-scene.testing.tsx';

function Store({ controller }: { controller: BackgroundUpdateController }) {
  // Both figures are undefined, as if nothing had ever been offered, so the release is due at
  // once.
  const preferences = { getInt: () => undefined, setInt: async () => true } as unknown as Preferences;
  const onDownload = async () => undefined;
  return (
    <DirectUpdateOffer {...{ preferences, controller, onDownload }} navigator={usePageStack()} enabled />
  );
}

test('an offer that ends while a page lies over it leaves nothing over the store', async () => {
  const phone = new ScriptedPhone({});
  const controller = new BackgroundUpdateController(phone);
  const { screen, stack } = await renderPage(<Store controller={controller} />, phone.device);
  await controller.beginVisit();
  await expect.element(screen.getByRole('button', { name: 'دریافت اکنون' })).toBeVisible();
  const page = stack.open({ view: () => 'سفارش' });
  phone.status = { ...phone.status, phase: 'idle', candidate: null };
  await controller.refresh();
  // The store and the order page remain. Polled, because the dialog closes a frame after it became
  // invalid.
  await expect.poll(() => stack.routes.length).toBe(2);
  page.close();
  expect(stack.top.isFirst).toBe(true);
  controller.dispose();
});
