/** Bit set of a fixed size: combining two sets of a whole catalog takes microseconds. */
export class DocumentSet {
  readonly size: number;
  private readonly _words: Uint32Array;

  constructor(size: number, words = new Uint32Array(Math.ceil(size / 32))) {
    this.size = size;
    this._words = words;
  }

  /** Holds every number below `count`. */
  static full(count: number, size = count): DocumentSet {
    const set = new DocumentSet(size);
    set._words.fill(0xffffffff, 0, count >>> 5);
    if (count % 32 > 0) set._words[count >>> 5] = 2 ** (count % 32) - 1;
    return set;
  }

  add(document: number): void {
    const at = document >>> 5;
    this._words[at] = (this._words[at] ?? 0) | (1 << (document & 31));
  }

  delete(document: number): void {
    const at = document >>> 5;
    this._words[at] = (this._words[at] ?? 0) & ~(1 << (document & 31));
  }

  has(document: number): boolean {
    return (((this._words[document >>> 5] ?? 0) >>> (document & 31)) & 1) === 1;
  }

  copy(): DocumentSet {
    return new DocumentSet(this.size, this._words.slice());
  }

  /** Keeps only what the other set has too. */
  intersect(other: DocumentSet): void {
    const { _words: mine } = this;
    const { _words: theirs } = other;
    for (let at = 0; at < mine.length; at++) mine[at] = (mine[at] ?? 0) & (theirs[at] ?? 0);
  }

  get count(): number {
    let count = 0;
    for (const word of this._words) {
      let bits = word - ((word >>> 1) & 0x55555555);
      bits = (bits & 0x33333333) + ((bits >>> 2) & 0x33333333);
      count += (((bits + (bits >>> 4)) & 0x0f0f0f0f) * 0x01010101) >>> 24;
    }
    return count;
  }

  /** From the smallest on. What is taken out meanwhile may still come. */
  [Symbol.iterator](): Generator<number> {
    return this.from(0);
  }

  *from(first: number): Generator<number> {
    for (let at = first >>> 5; at < this._words.length; at++) {
      let word = this._words[at] ?? 0;
      if (at === first >>> 5) word &= -1 << (first & 31);
      for (; word !== 0; word &= word - 1) yield at * 32 + 31 - Math.clz32(word & -word);
    }
  }
}
