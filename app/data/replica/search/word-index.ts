import { DocumentSet } from './document-set.ts';
import { searchText } from './search-text.ts';

/**
 * Inverted index for substring search. A token has no spaces, so it lies within one word; and of the distinct words only
 * those come into question that share its rarest bigram.
 */
export class WordIndex {
  private readonly _numbers = new Map<string, number>();
  /** Many products share their attributes and by-names: each text is taken apart once. */
  private readonly _wordsOf = new Map<string, readonly number[]>();
  private readonly _documentsOf: number[][] = [];
  private _size = 0;
  private _words: readonly string[] = [];
  /** The documents of word `n` stand in `_documents` from `_documentStarts[n]` on. */
  private _documents = new Uint32Array();
  private _documentStarts = new Uint32Array();
  private _pairs: PairIndex | undefined;

  add(document: number, texts: readonly string[]): void {
    for (const text of texts) {
      for (const word of this._take(text)) {
        const documents = this._documentsOf[word];
        if (documents && documents[documents.length - 1] !== document) documents.push(document);
      }
    }
  }

  /** After the last text; `size` is the number of documents. */
  build(size: number): void {
    this._size = size;
    this._words = [...this._numbers.keys()];
    this._documentStarts = new Uint32Array(this._words.length + 1);
    let total = 0;
    this._documentsOf.forEach((documents, word) => {
      total += documents.length;
      this._documentStarts[word + 1] = total;
    });
    this._documents = new Uint32Array(total);
    this._documentsOf.forEach((documents, word) => {
      this._documents.set(documents, this._documentStarts[word]);
    });
    this._pairs = new PairIndex(this._words);
    this._numbers.clear();
    this._wordsOf.clear();
    this._documentsOf.length = 0;
  }

  containing(token: string): DocumentSet {
    const found = new DocumentSet(this._size);
    const candidates = this._pairs?.candidates(token) ?? this._words.keys();
    for (const word of candidates) {
      if (!this._words[word]?.includes(token)) continue;
      const end = this._documentStarts[word + 1] ?? 0;
      for (let at = this._documentStarts[word] ?? 0; at < end; at++) found.add(this._documents[at] ?? 0);
    }
    return found;
  }

  /** The numbers of a text's words. */
  private _take(text: string): readonly number[] {
    const known = this._wordsOf.get(text);
    if (known) return known;
    const words = searchText(text)
      .split(/\s+/)
      .map((word) => {
        let number = this._numbers.get(word);
        if (number === undefined) {
          number = this._numbers.size;
          this._numbers.set(word, number);
          this._documentsOf.push([]);
        }
        return number;
      });
    this._wordsOf.set(text, words);
    return words;
  }
}

const buckets = 65_536;

/** Words by bigram. Some bigrams share a hash, so a word may be named that does not have it. */
class PairIndex {
  private readonly _starts = new Uint32Array(buckets + 1);
  private readonly _words: Uint32Array;

  constructor(words: readonly string[]) {
    // Counted first, then put in place: no lists that grow.
    const last = new Int32Array(buckets).fill(-1);
    const next = new Uint32Array(buckets);
    eachPair(words, last, (bucket) => {
      next[bucket] = (next[bucket] ?? 0) + 1;
    });
    for (let bucket = 0; bucket < buckets; bucket++) {
      this._starts[bucket + 1] = (this._starts[bucket] ?? 0) + (next[bucket] ?? 0);
    }
    next.set(this._starts.subarray(0, buckets));
    this._words = new Uint32Array(this._starts[buckets] ?? 0);
    last.fill(-1);
    eachPair(words, last, (bucket, word) => {
      const at = next[bucket] ?? 0;
      this._words[at] = word;
      next[bucket] = at + 1;
    });
  }

  /** Nothing for a single letter, which says too little. */
  candidates(token: string): Uint32Array | undefined {
    let best: Uint32Array | undefined;
    for (let at = 1; at < token.length; at++) {
      const bucket = bucketOf(token.charCodeAt(at - 1), token.charCodeAt(at));
      const words = this._words.subarray(this._starts[bucket], this._starts[bucket + 1]);
      if (!best || words.length < best.length) best = words;
    }
    return best;
  }
}

/** Tells each bucket once of each word; `last` remembers the word that a bucket heard of last. */
function eachPair(
  words: readonly string[],
  last: Int32Array,
  tell: (bucket: number, word: number) => void,
): void {
  words.forEach((text, word) => {
    for (let at = 1; at < text.length; at++) {
      const bucket = bucketOf(text.charCodeAt(at - 1), text.charCodeAt(at));
      if (last[bucket] === word) continue;
      last[bucket] = word;
      tell(bucket, word);
    }
  });
}

function bucketOf(first: number, second: number): number {
  return (Math.imul(first, 0x9e3779b1) ^ Math.imul(second, 0x85ebca6b)) >>> 16;
}
