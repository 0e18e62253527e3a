/** From this much on, letting go renews the list. In points, as the finger moves. */
const armedAt = 128;
/** A finger that has gone less far may still want something else. */
const slop = 10;

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** The gesture of pull to refresh. */
export class PullGesture {
  private _start: Point | undefined;
  private _isPulling = false;
  private _distance = 0;

  /** How far the pull has come: from 1 on, letting go counts. */
  get progress(): number {
    return this._isPulling ? this._distance / armedAt : 0;
  }

  /** `atTop`: there is nothing above what the list shows. */
  begin(point: Point, atTop: boolean): void {
    this.cancel();
    if (atTop) this._start = point;
  }

  move(point: Point, atTop: boolean): void {
    if (!this._start) return;
    const down = point.y - this._start.y;
    const aside = Math.abs(point.x - this._start.x);
    if (!this._isPulling && Math.max(down, aside, -down) < slop) return;
    // Sideways it belongs to a shelf, and upwards to the list.
    if (!atTop || (!this._isPulling && aside >= down)) {
      this.cancel();
      return;
    }
    this._isPulling = true;
    this._distance = Math.max(0, down - slop);
  }

  /** The finger is lifted: whether the list is to be renewed. */
  end(): boolean {
    const isArmed = this.progress >= 1;
    this.cancel();
    return isArmed;
  }

  cancel(): void {
    this._start = undefined;
    this._isPulling = false;
    this._distance = 0;
  }
}
