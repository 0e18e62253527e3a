/*
 * Plays visits to a product's page on a clock that the tests move by hand, and counts the
 * visible_view signals that leave. The views() helper counts what has left since its last call, so
 * a 0 after a 1 means that nothing new was sent. A test steers the shop's answers by replacing
 * scene.onRequest, and beforeEach builds a new scene so that no told visit or pause carries over.
 */
import { beforeEach, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { ContentDemandScene } from './content-demand-scene.testing.ts';

let scene: ContentDemandScene;
let product: number;
let notices: number;

beforeEach(() => {
  scene = new ContentDemandScene();
  product = scene.shop.catalog.examples.noPhoto;
  notices = 0;
  scene.controller.addListener(() => notices++);
});

/** The signals that have left after everything under way has ended. */
async function views(): Promise<number> {
  await scene.clock.advance(0);
  return scene.take('visible_view').length;
}

test('one visit is told once, however often the page is drawn, hidden and shown', async () => {
  const quality = await scene.present(product);
  expect(await views()).toBe(1);
  // The first telling may notify listeners; from here on, drawing the same judgement again must
  // not.
  notices = 0;
  await scene.present(product, { quality });
  scene.controller.suspend(scene);
  await scene.present(product, { quality });
  await scene.clock.advance(20_000);
  await scene.present(product, { quality });
  expect([await views(), notices]).toEqual([0, 0]);
});

test('a product that is opened again within 15 seconds is not told again, later it is', async () => {
  // A new object stands for a newly opened page, so this starts another visit.
  await scene.present(product, { page: {} });
  expect(await views()).toBe(1);
  await scene.clock.advance(14_000);
  await scene.present(product, { page: {} });
  expect(await views()).toBe(0);
  // 14,000 + 1,000 ms is exactly 15 seconds after the signal that was sent; the silent opening in
  // between does not start the wait anew.
  await scene.clock.advance(1000);
  await scene.present(product, { page: {} });
  expect(await views()).toBe(1);
});

test('a page that is hidden while the shop is asked says nothing, and says it when it is shown again', async () => {
  scene.onRequest = async (_, ask) => {
    scene.controller.suspend(scene);
    return ask();
  };
  const quality = await scene.present(product);
  expect(await views()).toBe(0);
  scene.onRequest = (_, ask) => ask();
  await scene.present(product, { quality });
  expect(await views()).toBe(1);
});

test('a shop that can’t be reached is asked again at a later drawing, after 30 seconds at the earliest', async () => {
  scene.onRequest = () => Promise.reject(new ConnectionError('Offline'));
  const quality = await scene.present(product);
  await scene.clock.advance(29_000);
  await scene.present(product, { quality });
  // 34 seconds have passed, yet still one request: the end of the pause starts nothing by itself,
  // a drawing must follow.
  await scene.clock.advance(5000);
  expect(scene.take('content-quality')).toHaveLength(1);
  scene.onRequest = (_, ask) => ask();
  await scene.present(product, { quality });
  expect(await views()).toBe(1);
  expect(scene.controller.forProduct(product)).toMatchObject({ status: 'idle', message: undefined });
});

test('a signal that was lost on its way is not sent twice', async () => {
  scene.onRequest = (name, ask) =>
    name === 'visible_view' ? Promise.reject(new ConnectionError('Offline')) : ask();
  const quality = await scene.present(product);
  // The attempt counts here although it was rejected. The visit is marked as told before the
  // signal goes out, so even 60 seconds later, well past the pause, nothing is repeated.
  expect(await views()).toBe(1);
  await scene.clock.advance(60_000);
  await scene.present(product, { quality });
  expect(await views()).toBe(0);
});
