/*
 * Drives a `RowSlide` with the swipe news of `usePress`, under the browser's own touch input.
 * Moves shift the offset and the element's style, the lift picks the resting place, and a counter
 * of renders shows that React draws the row just once.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { RowSlide, startSign } from './row-slide.ts';
import { rest, TestFinger } from './test-finger.testing.ts';
import { usePress } from './use-press.tsx';

let drawn = 0;

function Row({ slide, speeds }: { slide: RowSlide; speeds: number[] }) {
  drawn++;
  const area = usePress({ swipe: true }, (news) => {
    if (news.type === 'swipe move') slide.place(Math.max(-76, Math.min(slide.offset + news.by, 76)));
    if (news.type !== 'swipe end') return;
    speeds.push(news.speed);
    slide.slideTo(Math.abs(slide.offset) > 34 ? Math.sign(slide.offset) * 76 : 0);
  });
  return (
    <div ref={area} dir="rtl" style={{ height: 100, background: 'silver' }}>
      <div ref={(element) => (element ? slide.attach(element) : undefined)}>کالا</div>
    </div>
  );
}

test('a row follows the finger and comes to rest without being drawn anew', async () => {
  const slide = new RowSlide(60);
  const speeds: number[] = [];
  drawn = 0;
  const screen = await render(<Row slide={slide} speeds={speeds} />);
  const row = screen.getByText('کالا').element();
  const start = row.getBoundingClientRect().left;
  const shift = () => row.getBoundingClientRect().left - start;
  const finger = new TestFinger();
  await finger.down(200, 50);
  // Five steps of -10: the first only uses up the swipe slop and gives `by` 0, the other four add
  // up to -40.
  await finger.move(-50, 5, 5);
  expect([slide.offset, shift()]).toEqual([-40, -40]);
  await finger.move(-100, 0, 5);
  expect(slide.offset).toBe(-76);
  await finger.move(40, 0, 4);
  // Outlasts the 100 ms trail, so the speed is 0. The row lies at -76 + 40 = -36, still beyond 34,
  // and slides back to -76.
  await rest(150);
  await finger.up();
  await expect.poll(shift).toBe(-76);
  expect([speeds, drawn, startSign(row)]).toEqual([[0], 1, 1]);
});
