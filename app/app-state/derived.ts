import type { CartLine } from '../data/cart-line.ts';

/**
 * Something worked out from the hub's state: at most once for each of its notices, and the same object for as
 * long as nothing in it changes, so that a view sees at a glance that there is nothing to draw.
 */
export class Derived<T> {
  private readonly _revision: () => number;
  private readonly _workOut: () => T;
  private readonly _isSame: (shown: T, next: T) => boolean;
  private _value: { readonly of: T; readonly at: number } | undefined;

  constructor(revision: () => number, workOut: () => T, isSame: (shown: T, next: T) => boolean) {
    this._revision = revision;
    this._workOut = workOut;
    this._isSame = isSame;
  }

  get value(): T {
    const at = this._revision();
    if (this._value?.at === at) return this._value.of;
    const next = this._workOut();
    const of = this._value && this._isSame(this._value.of, next) ? this._value.of : next;
    this._value = { of, at };
    return of;
  }
}

export function sameItems(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a === b || (a.length === b.length && a.every((item, index) => Object.is(item, b[index])));
}

export function sameSet(a: ReadonlySet<number>, b: ReadonlySet<number>): boolean {
  return sameItems([...a], [...b]);
}

/** The same products in the same order and quantity; the lines themselves may be new objects. */
export function sameLines(a: ReadonlyMap<number, CartLine>, b: ReadonlyMap<number, CartLine>): boolean {
  const members = (lines: ReadonlyMap<number, CartLine>) =>
    [...lines.values()].flatMap(({ product, quantity }) => [product, quantity]);
  return sameItems(members(a), members(b));
}
