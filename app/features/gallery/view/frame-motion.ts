import { easeOutCubic, motionless } from '../../../toolkit/lists/scroll-position.ts';

/** An animation by script: moves one thing with every frame, until it is there or something stops it. */
export class FrameMotion {
  private _end: ((arrived: boolean) => void) | undefined;

  /**
   * Tells `step` how far the way is, from 0 to 1; at once 1 for a shopper who wants no motion. True when it got there
   * undisturbed.
   */
  run(durationMs: number, step: (part: number) => void, curve = easeOutCubic): Promise<boolean> {
    this.stop();
    if (motionless()) {
      step(1);
      return Promise.resolve(true);
    }
    return new Promise((resolve) => {
      let frame = 0;
      let began: number | undefined;
      this._end = (arrived) => {
        cancelAnimationFrame(frame);
        this._end = undefined;
        resolve(arrived);
      };
      const draw = (now: number) => {
        began ??= now;
        const part = Math.min(1, (now - began) / durationMs);
        frame = requestAnimationFrame(draw);
        if (part === 1) this._end?.(true);
        step(curve(part));
      };
      frame = requestAnimationFrame(draw);
    });
  }

  stop(): void {
    this._end?.(false);
  }
}
