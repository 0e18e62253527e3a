import { reportError } from './report-error.ts';

export type Listener = () => void;

/** Observable: what a view or another object can watch. */
export interface Listenable {
  /** Rises with every notice, so that a view sees a notice that came before it listened. */
  readonly revision: number;
  addListener(listener: Listener): void;
  removeListener(listener: Listener): void;
}

/** Observable: tells its listeners at once, in the order they came, even when one of them fails. */
export class ChangeNotifier implements Listenable {
  private _listeners: Listener[] = [];
  private _disposed = false;
  private _revision = 0;

  get revision(): number {
    return this._revision;
  }

  get disposed(): boolean {
    return this._disposed;
  }

  get hasListeners(): boolean {
    return this._listeners.length > 0;
  }

  addListener(listener: Listener): void {
    if (!this._disposed) this._listeners = [...this._listeners, listener];
  }

  removeListener(listener: Listener): void {
    const at = this._listeners.indexOf(listener);
    if (at >= 0) this._listeners = this._listeners.toSpliced(at, 1);
  }

  notifyListeners(): void {
    if (this._disposed) return;
    this._revision++;
    for (const listener of this._listeners) {
      // A listener that an earlier one removed is no longer told.
      if (!this._listeners.includes(listener)) continue;
      try {
        listener();
      } catch (error) {
        reportError(error);
      }
    }
  }

  dispose(): void {
    this._disposed = true;
    this._listeners = [];
  }
}

/** For a view to watch in place of a source that is not there: it never gives notice. */
export const silence: Listenable = new ChangeNotifier();

/** Observable value. Setting an equal one tells nobody. */
export class ValueNotifier<T> extends ChangeNotifier {
  private _value: T;

  constructor(value: T) {
    super();
    this._value = value;
  }

  get value(): T {
    return this._value;
  }

  set value(next: T) {
    if (Object.is(this._value, next)) return;
    this._value = next;
    this.notifyListeners();
  }
}
