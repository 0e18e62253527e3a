/**
 * Memoised value, derived from the hub's state: it is worked out once for each notice of the hub, and stays the same
 * object while nothing in it changes, so that no view is drawn again for it.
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
