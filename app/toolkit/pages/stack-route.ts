import type { PageStackController } from './page-stack.ts';

/** A page fills its stack and hides what lies below; the other kinds lie over it. */
export type RouteKind = 'page' | 'dialog' | 'sheet' | 'menu';

/** What a transition may move. */
export interface TransitionStage {
  readonly stack: HTMLElement;
  /** The route itself, as large as the stack. */
  readonly layer: HTMLElement;
  /** What is seen below it: the page there, and what lies over that one. */
  readonly below: readonly HTMLElement[];
  readonly rightToLeft: boolean;
}

/** Animation with which a route comes and goes. The stack waits for the animations that are given back. */
export interface RouteTransition {
  enter(stage: TransitionStage): readonly Animation[];
  leave(stage: TransitionStage): readonly Animation[];
}

export interface RouteOptions<T = unknown> {
  /** A page when not given. */
  readonly kind?: RouteKind;
  readonly name?: string;
  /** Draws the route. Asked once: the view follows its own objects from then on. */
  view(route: StackRoute<T>): unknown;
  /** Its own way to come and go, in place of the one of its kind. */
  readonly transition?: RouteTransition;
}

/**
 * The last three are off the stack: `leaving` while the closing animation runs, `replaced` while the page
 * that took its place arrives over it, then `gone`.
 */
export type RoutePhase = 'entering' | 'shown' | 'leaving' | 'replaced' | 'gone';

/** One page, dialog, sheet or menu on a stack. Everything here tells the present, also after a wait. */
export interface StackRoute<T = unknown> {
  readonly stack: PageStackController;
  /** Different for every route of the run. */
  readonly id: number;
  readonly kind: RouteKind;
  readonly name: string | undefined;
  readonly transition: RouteTransition | undefined;
  readonly phase: RoutePhase;
  /** It is on its stack: neither popped nor removed nor replaced. */
  readonly isActive: boolean;
  /** It is on top; in a nested stack, the route that holds the stack is on top too. */
  readonly isCurrent: boolean;
  /** Nothing lies below it; it stays as it was while the route leaves. */
  readonly isFirst: boolean;
  /** A page lies over it, its entrance finished: nothing of this route can be seen. */
  readonly isCovered: boolean;
  /** Its entrance has ended and nothing is drawn over it, not even a route that is closing. */
  readonly isSettled: boolean;
  /** Ends as soon as the route is off the stack; without a result when nobody gave one. */
  readonly result: Promise<T | undefined>;
  /** Ends when the route is off the screen, its closing animation included. */
  readonly closed: Promise<void>;
  /** Leaves the stack from wherever it lies, without asking. False when it has left already or is the only one. */
  close(result?: T): boolean;
  /**
   * `refuse` is asked whenever the shopper wants to leave (system back, Escape, a back button): true keeps
   * the route. The newest guard is asked first. Returns the function that stops it.
   */
  guard(refuse: () => boolean): () => void;
  draw(): unknown;
}
