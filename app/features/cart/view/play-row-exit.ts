import { type RowExit, rowExitMs } from './cart-rows.ts';

/** Parts of the time that an exit takes. */
const slide = { from: 0, to: 0.56, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' };
const fade = { from: 0.03, to: 0.57, easing: 'ease-in-out' };
const collapse = { from: 0.36, to: 1, easing: 'cubic-bezier(0.645, 0.045, 0.355, 1)' };

/**
 * Exit animation of a row: its content slides on by `way` points to the right and fades, and the rows below close the
 * gap. Returns the function that shows the row as it was.
 */
export function playRowExit(row: HTMLElement, way: number, { startedAt }: RowExit): () => void {
  const height = `${row.offsetHeight}px`;
  // A row may come into view when the others have long begun to leave.
  const elapsed = performance.now() - startedAt;
  const play = (element: Element, frames: Keyframe[], { from, to, easing }: typeof slide) =>
    element.animate(frames, {
      duration: (to - from) * rowExitMs,
      delay: from * rowExitMs - elapsed,
      easing,
      fill: 'both',
    });
  const animations = [...row.children].flatMap((content) => [
    play(content, [{ translate: '0' }, { translate: `${way}px` }], slide),
    play(content, [{ opacity: 1 }, { opacity: 0 }], fade),
  ]);
  animations.push(play(row, [{ blockSize: height }, { blockSize: '0', paddingBlockEnd: '0' }], collapse));
  return () => {
    for (const animation of animations) animation.cancel();
  };
}
