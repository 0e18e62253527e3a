/*
 * Holds the state of one route and settles its two promises. The entry leaves the stack's lists
 * alone: `close` asks the stack to remove it, while `leave` and then `end` record that this has
 * happened. Where the route stands is worked out afresh from the stack's `routes` and `drawn`.
 */
import type { PageStackController } from './page-stack.ts';
import type { RouteKind, RouteOptions, RoutePhase, RouteTransition, StackRoute } from './stack-route.ts';

let lastId = 0;

/** A route as its stack keeps it. */
export class StackEntry implements StackRoute {
  readonly stack: PageStackController;
  readonly id = ++lastId;
  readonly kind: RouteKind;
  readonly name: string | undefined;
  readonly transition: RouteTransition | undefined;
  readonly result: Promise<unknown>;
  readonly closed: Promise<void>;
  phase: RoutePhase = 'entering';
  /** The page that takes this one's place. */
  replacement: StackEntry | undefined;
  private readonly _options: RouteOptions;
  private _wasFirst = false;
  private _guards: readonly (() => boolean)[] = [];
  private _giveResult: (result: unknown) => void = () => undefined;
  private _tellClosed: () => void = () => undefined;

  constructor(stack: PageStackController, options: RouteOptions) {
    this.stack = stack;
    this.kind = options.kind ?? 'page';
    this.name = options.name;
    this.transition = options.transition;
    this._options = options;
    // The executor runs at once, so the real resolvers are in their fields before the constructor
    // ends.
    this.result = new Promise((resolve) => {
      this._giveResult = resolve;
    });
    this.closed = new Promise((resolve) => {
      this._tellClosed = resolve;
    });
  }

  get isActive(): boolean {
    return this.phase === 'entering' || this.phase === 'shown';
  }

  get isCurrent(): boolean {
    return this.stack.top === this && (this.stack.host?.isCurrent ?? true);
  }

  get isFirst(): boolean {
    return this.isActive ? this.stack.routes[0] === this : this._wasFirst;
  }

  /**
   * A `replaced` page still counts, as it hides what lies below while its successor comes in over
   * it; an entering or leaving one does not.
   */
  get isCovered(): boolean {
    return this._above.some(
      ({ kind, phase }) => kind === 'page' && (phase === 'shown' || phase === 'replaced'),
    );
  }

  get isSettled(): boolean {
    return this.phase === 'shown' && this._above.length === 0;
  }

  close(result?: unknown): boolean {
    return this.stack.remove(this, result);
  }

  guard(refuse: () => boolean): () => void {
    // A function of its own for each call: the same `refuse` given twice makes two guards, and
    // ending one keeps the other.
    const guard = () => refuse();
    // A new array, so that a guard which ends itself while `refuses` goes through them does not
    // disturb the round.
    this._guards = [guard, ...this._guards];
    return () => {
      this._guards = this._guards.filter((other) => other !== guard);
    };
  }

  refuses(): boolean {
    return this._guards.some((guard) => guard());
  }

  draw(): unknown {
    return this._options.view(this);
  }

  /** Off the stack, with the result that its opener waits for. */
  leave(result: unknown, replacement?: StackEntry): void {
    // Read before `phase` changes: after that, `isFirst` would only give back `_wasFirst` itself.
    this._wasFirst = this.isFirst;
    this.phase = replacement ? 'replaced' : 'leaving';
    this.replacement = replacement;
    this._giveResult(result);
  }

  /** Off the screen. */
  end(): void {
    this.phase = 'gone';
    this._tellClosed();
  }

  private get _above(): readonly StackRoute[] {
    // With [a, b, c] drawn, b has index 1 and gets [c]; the topmost gets an empty list.
    const drawn = this.stack.drawn;
    return drawn.slice(drawn.indexOf(this) + 1);
  }
}
