/*
 * Drags a test finger over a rendered list and counts the calls of `onRefresh`, whose promise
 * stays open until the test resolves it.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { rest, TestFinger } from '../gestures/test-finger.testing.ts';
import { LazyScroller } from './lazy-scroller.tsx';
import { ListPosition } from './list-position.ts';
import { PullToRefresh } from './pull-to-refresh.tsx';
import '../base.css';

test('a list is renewed by a long pull at its top, once at a time, and scrolls as ever', async () => {
  let refreshes = 0;
  let finish = () => {};
  const refresh = () => {
    refreshes++;
    return new Promise<void>((resolve) => {
      finish = resolve;
    });
  };
  const list = new ListPosition();
  await render(
    <div style={{ position: 'fixed', inset: 0 }}>
      <PullToRefresh position={list} onRefresh={refresh}>
        <div style={{ height: 700 }}>
          <LazyScroller position={list}>
            <div style={{ height: 3000 }}>کالاها</div>
          </LazyScroller>
        </div>
      </PullToRefresh>
    </div>,
  );
  const finger = new TestFinger();
  const pull = async (points: number) => {
    await finger.down(100, 300);
    await finger.move(0, points);
    await rest(120); // no fling
    await finger.up();
  };
  await pull(60);
  expect(refreshes).toBe(0);
  await pull(200);
  // The first refresh is still pending, so this pull is long enough but must not count.
  await pull(200);
  expect(refreshes).toBe(1);
  finish();
  await pull(-200);
  expect(list.offset).toBeGreaterThan(100);
  // The list stands more than 100 points down, so 80 back do not reach its top, and a touch that
  // begins away from the top starts no pull.
  await pull(80);
  expect([list.offset > 0, refreshes]).toEqual([true, 1]);
  list.jumpTo(0);
  await pull(200);
  expect(refreshes).toBe(2);
});
