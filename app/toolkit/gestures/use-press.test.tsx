/*
 * Checks which news `usePress` tells when the browser, the menu that a long press opens, or an
 * area around it could claim the same finger. The areas and the menu write into one shared log,
 * and `told` empties it, so each expectation covers only what has happened since the one before.
 */
import { type ReactNode, useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { PressWishes } from './press.ts';
import { rest, TestFinger } from './test-finger.testing.ts';
import { usePress } from './use-press.tsx';

let log: string[] = [];
const told = () => log.splice(0);

/**
 * The menu covers the whole window and so comes to lie under the finger that opened it; `menu!` in
 * the log means that a click has reached it.
 */
function Area({ name = '', wishes, children }: { name?: string; wishes: PressWishes; children?: ReactNode }) {
  const [menu, setMenu] = useState(false);
  const area = usePress(wishes, (news) => {
    log.push(`${name}${news.type}`);
    if (news.type === 'long press') setMenu(true);
  });
  return (
    <>
      <div ref={area} style={{ height: 300, background: 'silver' }}>
        <button type="button">کالا</button>
        {children}
      </div>
      {menu && (
        <button
          type="button"
          style={{ position: 'fixed', inset: 0, opacity: 0.5 }}
          onClick={() => log.push('menu!')}
        >
          منو
        </button>
      )}
    </>
  );
}

async function show(area: ReactNode) {
  log = [];
  // The tall block makes the list overflow; without it there would be nothing to scroll.
  const screen = await render(
    <div data-testid="list" style={{ position: 'fixed', inset: 0, overflow: 'auto' }}>
      {area}
      <div style={{ height: 3000 }} />
    </div>,
  );
  return { screen, finger: new TestFinger(), list: screen.getByTestId('list').element() };
}

// Far longer than a tap takes, also on a busy machine.
const longPressMs = 1500;
const wishes = { longPressMs, swipe: true };

test('a finger scrolls the list or swipes the row, never both', async () => {
  const { finger, list } = await show(<Area wishes={wishes} />);
  await finger.down(100, 250);
  // The first of eight steps goes 1.25 aside and 18.75 up: too steep for a swipe and, at about
  // 18.8, beyond the rest slop of 18. The press is over without news.
  await finger.move(10, -150);
  await rest(150); // no fling
  await finger.up();
  await expect.poll(() => list.scrollTop).toBeGreaterThan(50);
  expect(told()).toEqual([]);
  list.scrollTop = 0;
  await finger.down(100, 250);
  await finger.move(80, 15, 4);
  // The swipe was decided by the first step, 20 aside against 3.75 down, so even a steep way now
  // stays a swipe and must not scroll.
  await finger.move(0, -150, 4);
  await finger.up();
  expect(list.scrollTop).toBe(0);
  expect([...new Set(told())]).toEqual(['swipe start', 'swipe move', 'swipe end']);
});

test('a finger that has rested goes on without scrolling, and presses nothing that has appeared below', async () => {
  const { finger, list } = await show(<Area wishes={wishes} />);
  await finger.down(100, 250);
  await finger.rest(longPressMs + 100);
  await finger.move(0, -150);
  await finger.up();
  expect(list.scrollTop).toBe(0);
  expect([...new Set(told())]).toEqual(['long press', 'hold move', 'hold end']);
  // A fresh tap does reach the menu: only the click of the long press itself was held back.
  await finger.down(100, 250);
  await finger.up();
  expect(told()).toEqual(['menu!']);
});

test('a tap of which a busy page hears late is no long press', async () => {
  const { screen } = await show(<Area wishes={wishes} />);
  const area = screen.getByRole('button', { name: 'کالا' }).element().parentElement;
  // The stamp lies 1600 ms back, so a long press reckoned from it would have been due 100 ms ago,
  // before the page heard of the finger. It must still be a tap. The stamp of an event is
  // read-only, hence `defineProperty`.
  const timeStamp = performance.now() - longPressMs - 100;
  for (const type of ['pointerdown', 'pointerup', 'click']) {
    const event = new PointerEvent(type, { bubbles: true, pointerType: 'touch' });
    area?.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
    await rest(20);
  }
  expect(told()).toEqual(['tap']);
});

test('the second mouse button and the menu keys press long', async () => {
  const { screen } = await show(<Area wishes={wishes} />);
  const button = screen.getByRole('button', { name: 'کالا' });
  await button.click({ button: 'right' });
  expect(told()).toEqual(['long press']);
  // The menu of the first long press now covers the button, but keys go to whatever has the focus.
  button.element().focus();
  await userEvent.keyboard('{Shift>}{F10}{/Shift}{ContextMenu}');
  expect(told()).toEqual(['long press', 'long press']);
});

test('a tap means the object, not the controls on it; of two gestures within each other one wins', async () => {
  const { finger } = await show(
    <Area name="row " wishes={wishes}>
      <Area name="title " wishes={{ longPressMs }} />
    </Area>,
  );
  await finger.down(200, 250);
  await finger.up();
  expect(told()).toEqual(['title tap', 'row tap']);
  await finger.down(200, 250);
  // The title does not wish for swipes, so sideways movement is left to the row, and the title
  // tells nothing.
  await finger.move(80, 0);
  await finger.up();
  expect(new Set(told())).toEqual(new Set(['row swipe start', 'row swipe move', 'row swipe end']));
  // Both areas wish for a long press, yet only the inner one may tell it, and the movement after
  // it is no swipe of the row. This part comes last because its menu would cover both areas.
  await finger.down(200, 250);
  await finger.rest(longPressMs + 100);
  await finger.move(80, 0);
  await finger.up();
  expect(new Set(told())).toEqual(new Set(['title long press', 'title hold move', 'title hold end']));
});
