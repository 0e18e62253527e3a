import { DocumentSet } from './document-set.ts';

/**
 * Finds every document that contains a token, also in the middle of a word. A token has no spaces, so it
 * lies within one word: looking through the distinct words, far fewer than all texts, is enough.
 */
export class WordIndex {
  private readonly _documentsOf = new Map<string, number[]>();
  private _built: BuiltIndex | undefined;

  add(document: number, text: string): void {
    for (const word of text.split(/\s+/)) {
      const documents = this._documentsOf.get(word);
      if (!documents) this._documentsOf.set(word, [document]);
      else if (documents[documents.length - 1] !== document) documents.push(document);
    }
  }

  /** After the last text; `size` is the number of documents. */
  build(size: number): void {
    this._built = new BuiltIndex(this._documentsOf, size);
    this._documentsOf.clear();
  }

  containing(token: string): DocumentSet {
    if (!this._built) throw new Error('The index is not built');
    return this._built.containing(token);
  }
}

class BuiltIndex {
  private readonly _size: number;
  /** All words, each between two line breaks. */
  private readonly _words: string;
  /** Where each word begins in `_words`, and its documents in `_documents`. */
  private readonly _starts: Uint32Array;
  private readonly _documentStarts: Uint32Array;
  private readonly _documents: Uint32Array;

  constructor(documentsOf: ReadonlyMap<string, readonly number[]>, size: number) {
    this._size = size;
    this._words = `${[...documentsOf.keys()].join('\n')}\n`;
    this._starts = new Uint32Array(documentsOf.size + 1);
    this._documentStarts = new Uint32Array(documentsOf.size + 1);
    let total = 0;
    for (const documents of documentsOf.values()) total += documents.length;
    this._documents = new Uint32Array(total);
    let word = 0;
    for (const [text, documents] of documentsOf) {
      this._documents.set(documents, this._documentStarts[word]);
      this._starts[word + 1] = (this._starts[word] ?? 0) + text.length + 1;
      this._documentStarts[word + 1] = (this._documentStarts[word] ?? 0) + documents.length;
      word++;
    }
  }

  containing(token: string): DocumentSet {
    const found = new DocumentSet(this._size);
    for (let at = this._words.indexOf(token); at >= 0; ) {
      const word = this._wordAt(at);
      const end = this._documentStarts[word + 1] ?? 0;
      for (let next = this._documentStarts[word] ?? 0; next < end; next++)
        found.add(this._documents[next] ?? 0);
      at = this._words.indexOf(token, this._starts[word + 1]);
    }
    return found;
  }

  private _wordAt(position: number): number {
    let low = 0;
    let high = this._starts.length - 1;
    while (low + 1 < high) {
      const middle = (low + high) >>> 1;
      if ((this._starts[middle] ?? 0) <= position) low = middle;
      else high = middle;
    }
    return low;
  }
}
