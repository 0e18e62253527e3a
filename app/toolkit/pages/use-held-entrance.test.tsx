/*
 * Checks that a page which holds its entrance stays unseen and unmoved until another page has come
 * in over it, and is there when that one closes. The first test opens it on a stack already drawn,
 * the second before the first drawing.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { DeviceProvider } from '../device.tsx';
import { TestDevice } from '../test-device.testing.ts';
import { PageStackController } from './page-stack.ts';
import { PageStack } from './page-stack-view.tsx';
import { usePlace } from './place.tsx';
import { renderPage } from './test-page.testing.tsx';
import { useHeldEntrance } from './use-held-entrance.tsx';

/**
 * Holds for as long as it is in sight. A page that has finished entering above it turns `offstage`
 * true, and that ends the hold.
 */
function Inbox() {
  useHeldEntrance(!usePlace(({ offstage }) => offstage));
  return <p>اعلان‌ها</p>;
}

test('a page that waits for the next one lies below it, and has not moved', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const inbox = stack.open({ view: () => <Inbox /> });
  const layerOf = (text: string) => screen.getByText(text).element().closest('[data-kind]');
  await expect.poll(() => layerOf('اعلان‌ها')).not.toBeNull();
  // The spy still runs the real `animate`, so entrances come to their end; `contexts` keeps the
  // element of each call.
  const animate = vi.spyOn(Element.prototype, 'animate');
  const order = stack.open({ view: () => <p>سفارش</p> });
  await expect.poll(() => [inbox.phase, order.phase]).toEqual(['shown', 'shown']);
  // Sets, because one layer may have several animations. The first page moves as the one seen
  // below; the waiting layer must be missing.
  expect(new Set(animate.mock.contexts)).toEqual(new Set([layerOf('سفارش'), layerOf('خانه')]));
  animate.mockRestore();
  order.close();
  await order.closed;
  await expect.element(screen.getByText('اعلان‌ها')).toBeVisible();
  // `checkVisibility` leaves opacity out unless asked, and a layer could be laid out yet
  // transparent.
  expect(layerOf('اعلان‌ها')?.checkVisibility({ opacityProperty: true })).toBe(true);
});

test('a page that was opened before anything was drawn waits for the next one as well', async () => {
  const stack = new PageStackController({ view: () => <p>خانه</p> });
  stack.open({ view: () => <Inbox /> });
  const screen = await render(
    <DeviceProvider device={new TestDevice()}>
      <PageStack controller={stack} />
    </DeviceProvider>,
  );
  const isSeen = () => screen.getByText('اعلان‌ها').element().checkVisibility({ opacityProperty: true });
  // Asked at once and not polled: the page must not be seen even right after the first drawing.
  expect(isSeen()).toBe(false);
  const order = stack.open({ view: () => <p>سفارش</p> });
  await expect.poll(() => order.phase).toBe('shown');
  order.close();
  await order.closed;
  expect(isSeen()).toBe(true);
});
