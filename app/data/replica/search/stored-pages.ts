import { decodeUtf8, type JsonObject, parseObject } from '../../../base/json.ts';
import { encodeUtf8 } from '../../../base/utf8.ts';

const beginning = encodeUtf8('{"items":[');

/** The stored pages as they are, and where each product stands in them: a row of an answer is cut out, not written anew. */
export class StoredPages {
  private readonly _pages: Uint8Array[] = [];
  /** For each product its page, and its first and last byte there. */
  private readonly _places: number[] = [];

  get count(): number {
    return this._pages.length;
  }

  add(page: Uint8Array): void {
    const bytes = beginning.every((byte, at) => page[at] === byte) ? page : inOrder(page);
    const places = itemPlaces(bytes, beginning.length);
    for (let at = 0; at < places.length; at += 2) {
      this._places.push(this._pages.length, places[at] ?? 0, places[at + 1] ?? 0);
    }
    this._pages.push(bytes);
  }

  /** Page `index`, counted from 0. */
  page(index: number): JsonObject {
    return parseObject(this._pages[index]);
  }

  pageOf(product: number): JsonObject {
    return this.page(this._places[product * 3] ?? 0);
  }

  /** The JSON text of a product, counted from 0 over all pages. */
  product(product: number): string {
    const [page = 0, start, end] = this._places.slice(product * 3, product * 3 + 3);
    return decodeUtf8(this._pages[page]?.subarray(start, end) ?? new Uint8Array()) ?? '';
  }
}

/** The same page with its products in front. */
function inOrder(page: Uint8Array): Uint8Array {
  const { items = [], ...rest } = parseObject(page);
  return encodeUtf8(JSON.stringify({ items, ...rest }));
}

/** Start and end of every object in a list of objects; `at` is the first byte behind its bracket. */
function itemPlaces(bytes: Uint8Array, at: number): number[] {
  const places: number[] = [];
  let depth = 0;
  for (let next = at; next < bytes.length; next++) {
    const byte = bytes[next];
    if (byte === 0x22) {
      // To the end of the text; a backslash takes the byte behind it along.
      for (next++; bytes[next] !== 0x22 && next < bytes.length; next++) if (bytes[next] === 0x5c) next++;
    } else if (byte === 0x7b || byte === 0x5b) {
      if (depth++ === 0) places.push(next);
    } else if (byte === 0x7d || byte === 0x5d) {
      if (depth === 0) break; // the end of the list
      if (--depth === 0) places.push(next + 1);
    }
  }
  return places;
}
