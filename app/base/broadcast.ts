import { reportError } from './report-error.ts';

/** Event emitter without memory: who listens later has missed the earlier events. */
export class Broadcast<T = void> {
  private _listeners: ((event: T) => void)[] = [];

  /** Returns the function that stops it. */
  listen(listener: (event: T) => void): () => void {
    this._listeners = [...this._listeners, listener];
    return () => {
      this._listeners = this._listeners.filter((other) => other !== listener);
    };
  }

  add(event: T): void {
    for (const listener of this._listeners) {
      try {
        listener(event);
      } catch (error) {
        reportError(error); // one failing listener never keeps the news from the rest
      }
    }
  }
}
