import { ChangeNotifier } from '../../base/change-notifier.ts';
import { StackEntry } from './stack-entry.ts';
import type { RouteOptions, StackRoute } from './stack-route.ts';

/** Hears what happens on a stack, after it has happened. */
export interface StackObserver {
  pushed?(route: StackRoute): void;
  popped?(route: StackRoute): void;
  /** A route left from below the top, or all were swept away by a new start. */
  removed?(route: StackRoute): void;
  replaced?(route: StackRoute, old: StackRoute): void;
  topChanged?(top: StackRoute, previous: StackRoute): void;
}

/**
 * The pages that lie over each other, with the dialogs, sheets and menus among them. There is always at
 * least one. Gives notice of every change, also when an animation has ended.
 */
export class PageStackController extends ChangeNotifier {
  /** The route that holds this stack, when it is nested in another one. */
  host: StackRoute | undefined;
  private _drawn: readonly StackEntry[] = [];
  private readonly _home: RouteOptions;
  private readonly _observers = new Set<StackObserver>();
  private _views = 0;

  constructor(home: RouteOptions) {
    super();
    this._home = home;
    this._add(new StackEntry(this, home));
  }

  /** The routes on the stack, the first page first. */
  get routes(): readonly StackRoute[] {
    return this._active;
  }

  /** What is on the screen or below it, the lowest first: the stack and the routes that are still closing. */
  get drawn(): readonly StackRoute[] {
    return this._drawn;
  }

  get top(): StackRoute {
    return this._top;
  }

  get canPop(): boolean {
    return this._active.length > 1;
  }

  /** Some view draws the stack. */
  get isShown(): boolean {
    return this._views > 0;
  }

  observe(observer: StackObserver): () => void {
    this._observers.add(observer);
    return () => void this._observers.delete(observer);
  }

  /** Opens a route and gives its result once it has left the stack. */
  push<T>(options: RouteOptions<T>): Promise<T | undefined> {
    return this.open(options).result;
  }

  /** Opens a route and gives the route itself. */
  open<T>(options: RouteOptions<T>): StackRoute<T> {
    const route = new StackEntry(this, options);
    this._change(() => {
      this._add(route);
      this._tell((observer) => observer.pushed?.(route));
    });
    return route as StackRoute<T>;
  }

  /** Closes the topmost route without asking it. The first page stays: false. */
  pop(result?: unknown): boolean {
    return this.remove(this._top, result);
  }

  /** What system back does: the topmost route may refuse. False when there was nothing to refuse or close. */
  maybePop(): boolean {
    return this._top.refuses() || this.pop();
  }

  /** Opens a route in place of the topmost one, which stays in sight until the new one has arrived. */
  replace<T>(options: RouteOptions<T>): Promise<T | undefined> {
    const route = new StackEntry(this, options);
    this._change(() => {
      const old = this._top;
      this._add(route);
      this._takeOff(old, undefined, route);
      this._tell((observer) => observer.replaced?.(route, old));
    });
    return route.result as Promise<T | undefined>;
  }

  /** Takes a route off the stack, wherever it lies. False when it is not on it, or the only one. */
  remove(route: StackRoute, result?: unknown): boolean {
    const entry = this._active.find((other) => other === route);
    if (!entry || !this.canPop) return false;
    const wasTop = entry === this._top;
    this._change(() => {
      this._takeOff(entry, result);
      this._tell((observer) => (wasTop ? observer.popped?.(entry) : observer.removed?.(entry)));
    });
    return true;
  }

  /** Closes routes without asking them until `isWanted` holds for the topmost, or only the first page is left. */
  popUntil(isWanted: (route: StackRoute) => boolean): void {
    this._change(() => {
      // Only what the shopper sees leaves with an animation.
      const unseen = this._drawn.filter((entry) => entry.isCovered);
      while (this.canPop && !isWanted(this._top)) {
        const entry = this._top;
        this._takeOff(entry, undefined);
        if (unseen.includes(entry)) this._drop(entry);
        this._tell((observer) => observer.popped?.(entry));
      }
    });
  }

  popToFirst(): void {
    this.popUntil((route) => route.isFirst);
  }

  /** Starts anew: opens the first page once more, and removes every other route. */
  reset(): void {
    const first = new StackEntry(this, this._home);
    this._change(() => {
      const old = this._active;
      this._add(first);
      this._tell((observer) => observer.pushed?.(first));
      for (const entry of old.toReversed()) {
        this._takeOff(entry, undefined, first);
        this._tell((observer) => observer.removed?.(entry));
      }
    });
  }

  // For the view that draws the stack

  /** From now on a view tells when animations have ended. Without one they end at once. */
  attach(): () => void {
    this._views++;
    return () => {
      if (--this._views > 0) return;
      for (const entry of this._drawn) {
        this.arrived(entry);
        this.departed(entry);
      }
    };
  }

  /** The entrance of a route has ended. */
  arrived(route: StackRoute): void {
    const entry = this._drawn.find((other) => other === route);
    if (entry?.phase !== 'entering') return;
    entry.phase = 'shown';
    this._handOn(entry, undefined);
    this.notifyListeners();
  }

  /** The closing animation of a route has ended. */
  departed(route: StackRoute): void {
    const entry = this._drawn.find((other) => other === route);
    if (entry?.phase !== 'leaving') return;
    this._drop(entry);
    this.notifyListeners();
  }

  private get _active(): readonly StackEntry[] {
    return this._drawn.filter((entry) => entry.isActive);
  }

  private get _top(): StackEntry {
    const top = this._drawn.findLast((entry) => entry.isActive);
    if (!top) throw new Error('A page stack is never empty');
    return top;
  }

  private _add(entry: StackEntry): void {
    // The first page of all is there from the start.
    if (this._views === 0) entry.phase = 'shown';
    this._drawn = [...this._drawn, entry];
  }

  private _takeOff(entry: StackEntry, result: unknown, successor?: StackEntry): void {
    const isSeen = this._views > 0 && !entry.isCovered;
    const cover = successor?.kind === 'page' ? successor : undefined;
    entry.leave(result, cover);
    this._handOn(entry, cover);
    if (!isSeen) this._drop(entry);
  }

  private _drop(entry: StackEntry): void {
    this._drawn = this._drawn.filter((other) => other !== entry);
    entry.end();
  }

  /** What `successor` took the place of waits for the next in line, or goes. */
  private _handOn(successor: StackEntry, next: StackEntry | undefined): void {
    for (const entry of this._drawn) {
      if (entry.replacement !== successor) continue;
      if (next) entry.replacement = next;
      else this._drop(entry);
    }
  }

  private _change(change: () => void): void {
    const before = this._top;
    change();
    this.notifyListeners();
    const top = this._top;
    if (top !== before) this._tell((observer) => observer.topChanged?.(top, before));
  }

  private _tell(tell: (observer: StackObserver) => void): void {
    for (const observer of [...this._observers]) tell(observer);
  }
}
