import { expect, test } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import { HostError } from '../../platform/platform.ts';
import { RootScene } from './root-scene.testing.ts';

test('the search key leaves what is open and goes to the search, unless a page stays or a gate is there', async () => {
  const { root, hub } = await new RootScene().open();
  const page = root.navigator.open({ view: () => 'form' });
  const leave = page.guard(() => true);
  root.search();
  expect([hub.tab, root.catalogDialog.value]).toEqual([0, undefined]);
  leave();
  root.search();
  expect([hub.tab, root.catalogDialog.value, root.navigator.canPop]).toEqual([1, 'focus-search', false]);
  root.catalogDialog.value = undefined;
  hub.clientSupport.set({ isHeld: true });
  root.search();
  expect(root.catalogDialog.value).toBeUndefined();
});

test('the hub hears once of each leaving and coming back', async () => {
  const { device, hub } = await new RootScene().open();
  device.change({ dark: true });
  device.state = 'inactive';
  device.state = 'paused';
  device.state = 'resumed';
  expect(hub.lifecycles).toEqual([false, false, true]);
});

test('the icon on the phone follows each new look; a phone that refuses is asked again at the next one', async () => {
  const scene = new RootScene();
  const modes: unknown[] = [];
  scene.answers.setLauncherAppearance = (mode) => {
    modes.push(mode);
    if (mode === 'dark') throw new HostError('refused');
    return true;
  };
  await scene.open();
  const { appearance } = scene.root;
  await appearance.setPalette('copper');
  await appearance.setMode('dark');
  await settle();
  await appearance.setPalette('indigo');
  await settle();
  expect(modes).toEqual(['system', 'dark', 'dark']);
});

test.each<[string, (scene: RootScene) => void]>([
  ['another tab', ({ hub }) => hub.selectTab(1)],
  ['a catalog that loads', ({ hub }) => (hub.loading = true)],
  ['a search that is about to open', ({ root }) => (root.catalogDialog.value = 'focus-search')],
  ['a new shopper', ({ hub }) => (hub.settings.welcomed = false)],
])('%s is no moment to offer an update', async (_, change) => {
  const scene = await new RootScene().open();
  expect(scene.root.isAtRest).toBe(true);
  change(scene);
  expect(scene.root.isAtRest).toBe(false);
});
