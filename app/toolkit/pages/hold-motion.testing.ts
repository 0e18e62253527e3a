import { onTestFinished, vi } from 'vitest';

/**
 * What begins to move from now on stands still after `at` milliseconds of its way, however busy the machine is. Gives
 * the way to let all of it go on.
 */
export function holdMotion(at: number): () => void {
  const { animate } = Element.prototype;
  const held = vi.spyOn(Element.prototype, 'animate').mockImplementation(function (this: Element, ...how) {
    const animation = animate.apply(this, how);
    animation.pause();
    animation.currentTime = at;
    return animation;
  });
  onTestFinished(() => held.mockRestore());
  return () => {
    held.mockRestore();
    for (const animation of document.getAnimations()) animation.play();
  };
}
