const encoder = new TextEncoder();
const decoder = new TextDecoder();

/** Many texts in one piece of memory, as UTF-8: half of what the same texts take as strings. */
export class TextStore {
  private _bytes = new Uint8Array(65_536);
  private _length = 0;
  private readonly _ends: number[] = [];

  get size(): number {
    return this._ends.length;
  }

  add(text: string): void {
    // No character takes more than three bytes for each of its units.
    const room = this._length + text.length * 3;
    if (room > this._bytes.length) {
      const larger = new Uint8Array(Math.max(room, Math.ceil(this._bytes.length * 1.5)));
      larger.set(this._bytes.subarray(0, this._length));
      this._bytes = larger;
    }
    this._length += encoder.encodeInto(text, this._bytes.subarray(this._length)).written;
    this._ends.push(this._length);
  }

  /** The text that was added as number `index`, counted from 0. */
  at(index: number): string {
    return decoder.decode(this._bytes.subarray(this._ends[index - 1] ?? 0, this._ends[index]));
  }
}
