/*
 * Follows one page through changes of palette, mode and device, and reads the result from computed
 * styles. The steps build on each other: the palette chosen early is still in force when the mode
 * and the text size change later.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { PortPreferences } from '../../platform/port-stores.ts';
import { DeviceProvider } from '../../toolkit/device.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { ZvSpinner } from '../loading.tsx';
import { ZvAppearance } from './appearance.ts';
import { ZvAppearanceScope } from './appearance-scope.tsx';
import './theme.css';

test('the page follows the shopper, and the phone where the shopper left it to the phone', async () => {
  // Takes every write and keeps nothing; with nothing stored either, the appearance starts with
  // mode `system` and palette `zelvora`.
  const nowhere = { set: async () => undefined, remove: async () => undefined };
  const appearance = new ZvAppearance(new PortPreferences(nowhere, []));
  // Large texts grow less than small ones.
  const device = new TestDevice({
    dark: true,
    scaleText: (points) => (points > 18 ? points * 1.1 : points * 1.5),
  });
  const screen = await render(
    <DeviceProvider device={device}>
      <ZvAppearanceScope notifier={appearance}>
        <h1 style={{ font: 'var(--title-large)' }}>زلورا</h1>
        <ZvSpinner size={20} label="در حال دریافت" />
      </ZvAppearanceScope>
    </DeviceProvider>,
  );
  // Computed styles are live, so these objects are read again after each change.
  const page = getComputedStyle(document.documentElement);
  const title = getComputedStyle(screen.getByRole('heading').element());
  const ring = screen.getByLabelText('در حال دریافت').element().querySelector('svg') as SVGElement;
  expect(page.backgroundColor).toBe('rgb(21, 29, 45)');
  // The title has 20 points: 20 × 1.1 gives 22 here, and 20 × 2 gives the 40 expected further
  // down.
  expect([title.fontSize, title.color]).toEqual(['22px', 'rgb(245, 245, 247)']);
  expect(getComputedStyle(ring).animationName).not.toBe('none');

  void appearance.setPalette('copper');
  // The new look is applied in the callback of a view transition, which runs later, so the colour
  // is polled.
  await expect.poll(() => page.backgroundColor).toBe('rgb(38, 28, 29)');
  void appearance.setMode('light');
  await expect.poll(() => page.backgroundColor).toBe('rgb(242, 246, 252)');
  // The phone changes the size of its texts before the page has begun to fade.
  const fade = vi.spyOn(document, 'startViewTransition');
  void appearance.setMode('dark');
  // Once the transition is asked for, its callback is still to come, and the next change of the
  // device falls in between.
  await expect.poll(() => fade.mock.calls.length).toBe(1);
  device.change({ scaleText: (points) => points * 2 });
  // Settles when the callback has run. It must use the settings of that moment: with those from
  // when the fade was asked for, it would undo the new text size.
  await fade.mock.results[0]?.value.updateCallbackDone;
  expect([page.backgroundColor, title.fontSize]).toEqual(['rgb(38, 28, 29)', '40px']);
  device.change({ reducedMotion: true });
  await expect.poll(() => getComputedStyle(ring).animationName).toBe('none');
});
