/*
 * Opens a gallery as a dialog over a page with one small photo, then judges the transition by
 * where the photo's box lies and by how often `animate` is called. `open` hands back a function
 * instead of an open gallery, so that a test can hold motion before anything moves.
 */
import { expect, test, vi } from 'vitest';
import { holdMotion } from '../../../toolkit/pages/hold-motion.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { photoTransition } from './photo-transition.ts';
import '../../../design/theme/theme.css';

const filling = { position: 'absolute', inset: 0, inlineSize: '100%', blockSize: '100%' } as const;

/** A photo twice as wide as it is high. */
function Photo({ name, fit }: { name: string; fit: 'contain' | 'cover' }) {
  return (
    <div data-photo={name} style={filling}>
      <canvas width={400} height={200} style={{ ...filling, objectFit: fit }} />
    </div>
  );
}

/**
 * The photo must be in the first child: the transition takes the canvas's other children, here the
 * paragraph, for controls and fades them apart.
 */
function Gallery({ name, pushedAway }: { name: string; pushedAway: boolean }) {
  return (
    <div data-key="gallery-canvas" style={{ ...filling, translate: pushedAway ? '0 780px' : undefined }}>
      <div style={filling}>
        <Photo name={name} fit="contain" />
      </div>
      <p>کنترل‌ها</p>
    </div>
  );
}

async function open({ shown = 'a', pushedAway = false } = {}) {
  const page = await renderPage(
    <div style={{ position: 'absolute', top: 60, left: 80, width: 200, height: 160, overflow: 'clip' }}>
      <Photo name="a" fit="cover" />
    </div>,
  );
  const gallery = () =>
    page.stack.open({
      kind: 'dialog',
      transition: photoTransition,
      view: () => <Gallery name={shown} pushedAway={pushedAway} />,
    });
  return { ...page, gallery };
}

const moving = () => expect.poll(() => document.getAnimations().length).toBeGreaterThan(0);
const rectOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect();

test('a photo comes from its place on the page, as large as it is there', async () => {
  const { gallery } = await open();
  holdMotion(0);
  gallery();
  await moving();
  // Filling 200 × 160 it is 320 × 160, with its sides cut off.
  const { x, y, width } = rectOf('[data-key=gallery-canvas] [data-photo]') ?? new DOMRect();
  expect(width).toBeCloseTo(320, 0);
  const whole = rectOf('[data-key=gallery-canvas]') ?? new DOMRect();
  const scale = width / whole.width;
  // The place on the page has its middle at 80 + 200 / 2 = 180 and 60 + 160 / 2 = 140.
  expect([x + width / 2, y + (whole.height * scale) / 2].map(Math.round)).toEqual([180, 140]);
});

// Going back to the same photo would animate three elements: layer, photo and paragraph. So 2
// shows that the plain transition ran. The shift of 780px puts the canvas's middle below the
// screen, where `leave` returns no animations.
test.each([
  { what: 'another photo than the one on the page fades', shown: 'b', pushedAway: false, moved: 2 },
  { what: 'a gallery that was pushed away leaves at once', shown: 'a', pushedAway: true, moved: 0 },
])('$what', async ({ shown, pushedAway, moved }) => {
  const { gallery } = await open({ shown, pushedAway });
  const route = gallery();
  await expect.poll(() => route.isSettled).toBe(true);
  // Spied on only once the route has settled, so that the animations of the entrance are not
  // counted.
  const animate = vi.spyOn(Element.prototype, 'animate');
  route.close();
  await route.closed;
  expect(animate).toHaveBeenCalledTimes(moved);
});
