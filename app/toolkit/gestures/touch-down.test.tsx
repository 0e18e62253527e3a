/*
 * Checks that a control spread with `onTouchDown` acts once for each press, whichever way it is
 * pressed. The first test goes through browser touches, a mouse click and the Enter key; the
 * second sends bare pointer events to one button, to follow which finger holds it.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { WithValue } from '../controls/test-value.testing.tsx';
import { TestFinger } from './test-finger.testing.ts';
import { onTouchDown } from './touch-down.ts';

test('a control acts once, at the touch itself, and what it uncovers is not pressed', async () => {
  const log: string[] = [];
  const screen = await render(
    <WithValue start={true}>
      {(isOpen, change) => (
        <>
          <button type="button" style={{ position: 'fixed', inset: 0 }} onClick={() => log.push('below')}>
            کالا
          </button>
          {isOpen && (
            <button
              type="button"
              style={{ position: 'fixed', inset: 0 }}
              {...onTouchDown(() => {
                log.push('closed');
                change(false);
              })}
            >
              بستن
            </button>
          )}
        </>
      )}
    </WithValue>,
  );
  const finger = new TestFinger();
  await finger.down(100, 100);
  await expect.poll(() => log).toEqual(['closed']);
  // The control has gone by now and the lower button lies under the finger; a click that got
  // through would log `below`.
  await finger.up();
  expect(log).toEqual(['closed']);
  // This new `pointerdown` ends any swallowing still under way, so the lower button gets its click
  // as usual.
  await finger.down(100, 100);
  await finger.up();
  expect(log.splice(0)).toEqual(['closed', 'below']);
  await screen.unmount();
  await render(
    <button type="button" {...onTouchDown(() => log.push('pressed'))}>
      بزرگ‌نمایی
    </button>,
  );
  // A mouse press passes `onPointerDown` by and acts through `onClick`, hence one entry and not
  // two. The click also leaves the focus on the button for Enter.
  await userEvent.click(document.querySelector('button') as HTMLButtonElement);
  await userEvent.keyboard('{Enter}');
  expect(log).toEqual(['pressed', 'pressed']);
});

test('a control acts although another finger rests elsewhere, and once for two fingers on itself', async () => {
  const log: string[] = [];
  await render(
    <button type="button" {...onTouchDown(() => log.push('pressed'))}>
      بزرگ‌نمایی
    </button>,
  );
  const touch = (type: string, pointerId: number) =>
    document
      .querySelector('button')
      ?.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId, pointerType: 'touch' }));
  touch('pointerdown', 2);
  touch('pointerdown', 3);
  // Finger 3 never held the control, so its lift frees nothing and finger 4 is ignored too. Only
  // the lift of finger 2 lets finger 5 act.
  touch('pointerup', 3);
  touch('pointerdown', 4);
  expect(log).toEqual(['pressed']);
  touch('pointerup', 2);
  touch('pointerdown', 5);
  expect(log).toEqual(['pressed', 'pressed']);
});
