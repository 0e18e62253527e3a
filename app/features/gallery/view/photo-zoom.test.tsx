/*
 * Drives the zoom without any view, by setting a viewport of 300 × 600 and reading the transform
 * back. Motion is reduced around each test, so a zoom has its end value at once; the last test
 * turns motion on again to catch a zoom halfway.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { PhotoZoom } from './photo-zoom.ts';

const still = (isStill: boolean) => document.documentElement.toggleAttribute('data-reduced-motion', isStill);
beforeEach(() => void still(true));
afterEach(() => void still(false));

function open() {
  const zoom = new PhotoZoom();
  zoom.viewport = { width: 300, height: 600 };
  return zoom;
}

test('zooming keeps to the limits, to the edges, and to the point that was touched', () => {
  const zoom = open();
  zoom.zoom(2);
  expect(zoom.transform).toEqual({ scale: 2, x: -150, y: -300 });
  zoom.zoom(1);
  zoom.zoom(2.5, { anchor: { x: 100, y: 200 } });
  // The touched point stays put: 100 - 2.5 × 100 = -150 and 200 - 2.5 × 200 = -300.
  expect(zoom.transform).toEqual({ scale: 2.5, x: -150, y: -300 });
  zoom.zoom(9, { anchor: { x: 0, y: 0 } });
  expect([zoom.scale, zoom.zoomed]).toEqual([5, true]);
  zoom.zoom(0.2);
  expect([zoom.transform, zoom.zoomed]).toEqual([{ scale: 1, x: 0, y: 0 }, false]);
});

test('a photo in its own size has a pixel on each of the screen, beyond the limits too', () => {
  const zoom = open();
  const shown = (width: number, height: number) => {
    zoom.actualSize({ width, height });
    return zoom.scale * devicePixelRatio;
  };
  // The tall photo is fitted by height, 600 × 600 / 2400 = 150 wide, hence 600 / 150 = 4.
  expect([shown(3000, 3000), shown(150, 150), shown(600, 2400)]).toEqual([10, 0.5, 4]);
  expect(shown(150, 150)).toBe(0.5);
  expect(zoom.transform.x).toBe((300 * (1 - zoom.scale)) / 2); // in the middle
  zoom.actualSize(undefined);
  expect(zoom.scale * devicePixelRatio).toBe(0.5);
});

test('the next step counts from where the zoom is going; a touch holds it where it is', async () => {
  still(false);
  const zoom = open();
  zoom.zoom(zoom.zoomTarget + 0.5);
  zoom.zoom(zoom.zoomTarget + 0.5);
  // The target went from 1 to 1.5 to 2, though no frame has moved the scale yet.
  expect([zoom.zoomTarget, zoom.scale]).toEqual([2, 1]);
  await expect.poll(() => zoom.scale).toBeGreaterThan(1);
  zoom.follow({ type: 'down', id: 1, at: 0, x: 10, y: 10 }, { mayPan: true });
  const { scale } = zoom;
  // Longer than the 180 ms of a zoom, so one that was still running would have changed the scale
  // by then.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([zoom.scale, zoom.zoomTarget]).toEqual([scale, scale]);
});
