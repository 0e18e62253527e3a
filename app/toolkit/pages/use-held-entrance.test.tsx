import { expect, test, vi } from 'vitest';
import { usePlace } from './place.tsx';
import { renderPage } from './test-page.testing.tsx';
import { useHeldEntrance } from './use-held-entrance.tsx';

function Inbox() {
  useHeldEntrance(!usePlace(({ offstage }) => offstage));
  return <p>اعلان‌ها</p>;
}

test('a page that waits for the next one lies below it, and has not moved', async () => {
  const { screen, stack } = await renderPage(<p>خانه</p>);
  const inbox = stack.open({ view: () => <Inbox /> });
  const layerOf = (text: string) => screen.getByText(text).element().closest('[data-kind]');
  await expect.poll(() => layerOf('اعلان‌ها')).not.toBeNull();
  const animate = vi.spyOn(Element.prototype, 'animate');
  const order = stack.open({ view: () => <p>سفارش</p> });
  await expect.poll(() => [inbox.phase, order.phase]).toEqual(['shown', 'shown']);
  expect(new Set(animate.mock.contexts)).toEqual(new Set([layerOf('سفارش'), layerOf('خانه')]));
  animate.mockRestore();
  order.close();
  await order.closed;
  await expect.element(screen.getByText('اعلان‌ها')).toBeVisible();
  expect(layerOf('اعلان‌ها')?.checkVisibility({ opacityProperty: true })).toBe(true);
});

function Late() {
  useHeldEntrance(true, 50);
  return <p>سفارش</p>;
}

test('a page whose content takes long comes in without it', async () => {
  const { stack } = await renderPage(<p>خانه</p>);
  const order = stack.open({ view: () => <Late /> });
  await expect.poll(() => order.phase).toBe('shown');
});
