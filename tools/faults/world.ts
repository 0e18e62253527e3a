import type { Clock, Timer } from '../../app/base/clock.ts';

interface Plan {
  readonly at: number;
  readonly action: () => void | Promise<void>;
}

/** Time as one history has it: only what is planned happens, one thing after another, in a fixed order. */
export class World {
  private readonly _plans = new Set<Plan>();
  private _now = Date.UTC(2027, 0, 1);

  get now(): number {
    return this._now;
  }

  plan(delayMs: number, action: () => void | Promise<void>): Timer {
    const plans = this._plans;
    const plan = { at: this._now + Math.max(0, delayMs), action };
    plans.add(plan);
    return {
      cancel: () => void plans.delete(plan),
      get active() {
        return plans.has(plan);
      },
    };
  }

  /** Lets time pass, with everything that falls into it. */
  async pass(ms: number): Promise<void> {
    const end = this._now + ms;
    await settled();
    for (let plan = this._next(end); plan; plan = this._next(end)) {
      this._plans.delete(plan);
      this._now = plan.at;
      await plan.action();
      await settled();
    }
    this._now = end;
  }

  private _next(end: number): Plan | undefined {
    let next: Plan | undefined;
    // Of several at one moment, the one that was planned first.
    for (const plan of this._plans) if (plan.at <= end && (!next || plan.at < next.at)) next = plan;
    return next;
  }
}

/** One run of an application, from its start to its end. What it had planned ends with it. */
export class Life {
  readonly clock: Clock;
  private readonly _timers = new Set<Timer>();
  private _isOver = false;

  constructor(world: World) {
    const after = (delayMs: number, action: () => void): Timer => {
      if (this._isOver) return { cancel: () => undefined, active: false };
      const timer = world.plan(delayMs, () => {
        this._timers.delete(timer);
        action();
      });
      this._timers.add(timer);
      return timer;
    };
    this.clock = {
      now: () => world.now,
      monotonic: () => world.now,
      after,
      every: () => {
        throw new Error('Nothing here repeats itself');
      },
    };
  }

  get isOver(): boolean {
    return this._isOver;
  }

  end(): void {
    this._isOver = true;
    for (const timer of this._timers) timer.cancel();
    this._timers.clear();
  }
}

/** Ends when nothing runs any more: promises have led on to others until all wait for a plan. */
function settled(): Promise<void> {
  // A tick comes only after the last promise job, and sooner than the event loop's next turn.
  return new Promise((resolve) => process.nextTick(resolve));
}
