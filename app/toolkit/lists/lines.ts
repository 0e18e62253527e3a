/** The lines of a list, one below the other with a gap between them: where each stands, known before any is built. */
export interface Lines {
  readonly count: number;
  /** From the top of the first line to the bottom of the last. */
  readonly extent: number;
  top(line: number): number;
  height(line: number): number;
  /** The last line that begins at or above `offset`; the first one for an offset before the list. */
  at(offset: number): number;
}

/** Lines of equal height. */
export class EvenLines implements Lines {
  readonly count: number;
  private readonly _height: number;
  private readonly _gap: number;

  constructor(count: number, height: number, gap: number) {
    this.count = count;
    this._height = height;
    this._gap = gap;
  }

  get extent(): number {
    return Math.max(0, this.count * (this._height + this._gap) - this._gap);
  }

  top(line: number): number {
    return line * (this._height + this._gap);
  }

  height(): number {
    return this._height;
  }

  at(offset: number): number {
    return clampLine(Math.floor(offset / (this._height + this._gap)), this.count);
  }
}

/** Lines of different heights, estimated at first and corrected as they are measured. */
export class UnevenLines implements Lines {
  readonly count: number;
  private readonly _gap: number;
  private readonly _heights: Float64Array;
  private readonly _tops: Float64Array;
  /** Tops are right up to this line; the rest is worked out when asked for. */
  private _placed = 0;

  constructor(count: number, heightOf: (line: number) => number, gap: number) {
    this.count = count;
    this._gap = gap;
    this._heights = Float64Array.from({ length: count }, (_, line) => heightOf(line));
    this._tops = new Float64Array(count + 1);
  }

  get extent(): number {
    return Math.max(0, this.top(this.count) - this._gap);
  }

  top(line: number): number {
    while (this._placed < line) {
      const next = this._placed + 1;
      this._tops[next] = (this._tops[this._placed] ?? 0) + (this._heights[this._placed] ?? 0) + this._gap;
      this._placed = next;
    }
    return this._tops[line] ?? 0;
  }

  height(line: number): number {
    return this._heights[line] ?? 0;
  }

  resize(line: number, height: number): void {
    this._heights[line] = height;
    this._placed = Math.min(this._placed, line);
  }

  at(offset: number): number {
    let low = 0;
    let high = this.count - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.top(middle) <= offset) low = middle;
      else high = middle - 1;
    }
    return clampLine(low, this.count);
  }
}

function clampLine(line: number, count: number): number {
  return Math.max(0, Math.min(line, count - 1));
}
