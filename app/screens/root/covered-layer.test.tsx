/*
 * Draws the layer in a browser over a field that already holds text, then puts covers on it and
 * takes them off. The text shows whether the application below stayed mounted, while visibility
 * and `inert` show whether it can be seen and used. `set` redraws the same tree with other props,
 * so state is kept between the steps of a test.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DeviceProvider } from '../../toolkit/device.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { CoveredLayer } from './covered-layer.tsx';

/**
 * Its code is there at once, so without `isBrief` nothing holds the cover back.
 */
const cover = { key: 'check', view: () => 'در حال بررسی', fetch: async () => undefined };

async function open() {
  const device = new TestDevice();
  const draw = (props: Pick<Parameters<typeof CoveredLayer>[0], 'cover' | 'isBrief'>) => (
    <DeviceProvider device={device}>
      <div style={{ blockSize: 300 }}>
        <CoveredLayer {...props}>
          <input aria-label="جستجو" />
        </CoveredLayer>
      </div>
    </DeviceProvider>
  );
  const { rerender } = await render(draw({ cover: undefined }));
  const field = page.getByLabelText('جستجو');
  await userEvent.fill(field, 'esp');
  return { device, field, set: (props: Parameters<typeof draw>[0]) => rerender(draw(props)) };
}

test('what is covered keeps its state, but neither focus nor back reach it', async () => {
  const { device, field, set } = await open();
  await set({ cover });
  await expect.element(page.getByText('در حال بررسی')).toBeVisible();
  await expect.element(field).not.toBeVisible();
  // Polled, because the browser may take the focus away a moment after the field is hidden.
  await expect.poll(() => document.activeElement?.tagName).not.toBe('INPUT');
  // The cover's own stack has a single page. Back finds nothing to close there, so it is handled
  // by closing the application.
  expect([device.back(), device.closed]).toEqual([true, true]);
  await set({ cover: undefined });
  // React doesn't control the field's value: had the field been mounted again, 'esp' would be
  // gone.
  await expect.element(field).toHaveValue('esp');
});

test('a check that ends soon is not seen, yet nothing can be done meanwhile', async () => {
  const { field, set } = await open();
  await set({ cover, isBrief: true });
  await expect.element(field).toBeVisible();
  // Input is blocked as soon as a cover is set, before the page over it appears.
  expect(field.element().closest('[inert]')).not.toBeNull();
  // The assertion retries, and so it spans the second for which a brief check is held back.
  await expect.element(page.getByText('در حال بررسی')).toBeVisible();
  await expect.element(field).not.toBeVisible();
});

test('until the code of a cover is there, the application stays in sight', async () => {
  const { field, set } = await open();
  const code = Promise.withResolvers<void>();
  await set({ cover: { ...cover, fetch: () => code.promise } });
  // The code is still on its way, yet the field is inert already. Sight and use are separate: only
  // sight waits for `fetch`.
  await expect.poll(() => field.element().closest('[inert]')).not.toBeNull();
  await expect.element(field).toBeVisible();
  code.resolve();
  await expect.element(page.getByText('در حال بررسی')).toBeVisible();
  await expect.element(field).not.toBeVisible();
});
