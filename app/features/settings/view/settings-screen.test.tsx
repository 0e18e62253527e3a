/*
 * Sets options on the settings screen as a shopper would, then looks for them in three places: the
 * document, the hub's settings and a newly made appearance. At the end it follows the row that
 * leads to the connection page.
 */
import { expect, test } from 'vitest';
import { ZvAppearance } from '../../../design/theme/appearance.ts';
import { ZvAppearanceScope } from '../../../design/theme/appearance-scope.tsx';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';
import { SettingsScreen } from './settings-screen.tsx';

test('what the shopper sets holds at once and at the next start; the way to the proxy is open', async () => {
  const { screen, stack, hub, platform } = await openStore();
  const { preferences } = platform;
  stack.open({
    view: () => (
      <ZvAppearanceScope notifier={new ZvAppearance(preferences)}>
        <SettingsScreen />
      </ZvAppearanceScope>
    ),
  });
  const choose = async (field: string, choice: string) => {
    await screen.getByRole('combobox', { name: field }).click();
    await screen.getByRole('option', { name: choice }).click();
    // Waits until the list is gone, so that the next choice can't meet the options of the last
    // one.
    await expect.element(screen.getByRole('listbox')).not.toBeInTheDocument();
  };
  await choose('حالت نمایش', 'تیره');
  await choose('رنگ‌بندی', 'مسی');
  await choose('نوار راهبری پایین', 'جمع‌وجور');
  await screen.getByRole('switch', { name: 'حرکت کمتر' }).click();
  expect(document.documentElement.dataset).toMatchObject({ brightness: 'dark', palette: 'copper' });
  expect([hub.settings.navigationMode, hub.settings.reducedMotion]).toEqual(['compact', true]);
  // A new appearance over the same preferences stands for the next start. It is polled because the
  // saving may end after the screen has changed.
  await expect.poll(() => new ZvAppearance(preferences).palette).toBe('copper');

  await screen.getByRole('button', { name: 'اتصال مستقیم یا پروکسی' }).click();
  await expect.element(screen.getByRole('heading', { name: 'اتصال', exact: true })).toBeVisible();
});
