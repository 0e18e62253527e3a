/*
 * Opens routes whose code is still on its way and checks that they stay out of sight until it
 * comes. A promise that the test resolves itself, or one that never settles, stands for the
 * loading of the code.
 */
import type { ComponentType } from 'react';
import { expect, test } from 'vitest';
import { sheetRoute } from '../overlays/sheet.tsx';
import { lazyScreen } from './lazy-screen.tsx';
import { renderPage } from './test-page.testing.tsx';

test('a sheet comes in once its code is there, as high as it stays, and takes the focus', async () => {
  const { screen, stack } = await renderPage('store');
  const code = Promise.withResolvers<ComponentType<object>>();
  const Inside = lazyScreen(() => code.promise);
  const route = stack.open(sheetRoute({ label: 'filters', view: () => <Inside /> }));
  const sheet = screen.getByRole('dialog', { name: 'filters' });
  await expect.element(sheet).toBeInTheDocument();
  const isSeen = () => sheet.element().checkVisibility({ opacityProperty: true });
  const seen: { readonly height: number; readonly phase: string }[] = [];
  // Runs once a frame while the route is entering and ends by itself afterwards. Frames in which
  // the sheet can't be seen leave no entry.
  const look = () => {
    if (isSeen()) seen.push({ height: sheet.element().clientHeight, phase: route.phase });
    if (route.phase === 'entering') requestAnimationFrame(look);
  };
  look();
  // Longer than an entrance takes.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect([seen, route.phase]).toEqual([[], 'entering']);

  code.resolve(() => (
    <input data-autofocus aria-label="price" style={{ display: 'block', blockSize: 300 }} />
  ));
  await expect.poll(() => route.phase).toBe('shown');
  await expect.element(screen.getByRole('textbox', { name: 'price' })).toHaveFocus();
  // A set of one height: the sheet was not seen low and empty first, to grow with its 300 pixel
  // content.
  expect(new Set(seen.map(({ height }) => height))).toEqual(new Set([sheet.element().clientHeight]));
  expect(seen[0]?.phase).toBe('entering');
});

test('whoever goes back before the code is there never sees the page', async () => {
  const { stack } = await renderPage('store');
  const Never = lazyScreen(() => new Promise<ComponentType<object>>(() => undefined));
  const route = stack.open({ view: () => <Never /> });
  const layer = () => document.querySelector('[data-awaited]');
  await expect.poll(layer).not.toBeNull();
  stack.pop();
  // The layer is still in the document at this moment, as a missing one would give undefined and
  // not false, but it must not be seen on its way out.
  expect(layer()?.checkVisibility({ opacityProperty: true })).toBe(false);
  await route.closed;
  expect(stack.top.isSettled).toBe(true);
  await expect.poll(layer).toBeNull();
});
