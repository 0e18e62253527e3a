/**
 * How many changes go to the shop together. Of a batch that it refuses for good half as many go next, until the one that
 * it does not want is alone.
 */
export class BatchSize {
  private readonly _most: number;
  private _size: number;

  constructor(most: number = Number.POSITIVE_INFINITY) {
    this._most = most;
    this._size = most;
  }

  get size(): number {
    return this._size;
  }

  taken(): void {
    this._size = Math.min(this._size * 2, this._most);
  }

  /** Whether it is clear which one was refused. */
  refused(count: number): boolean {
    this._size = Math.max(1, Math.floor(count / 2));
    return count <= 1;
  }
}
