import { sha256 } from '@noble/hashes/sha2.js';
import { FormatError } from '../base/errors.ts';
import { decodeUtf8, isInteger, type JsonValue, objectMap, parseJson } from '../base/json.ts';
import { localText } from '../base/local-text.ts';
import { hex } from '../base/random.ts';
import { encodeUtf8 } from '../base/utf8.ts';
import { isCatalogRevision } from './catalog-revision.ts';
import { PortableProduct } from './portable-product.ts';

const kind = 'zelvora.catalog';
const mostBytes = 4_194_304;
const mostRows = 48_000;
/** What a file of the most rows has outside its texts: commas between rows, in them and between the members. */
const mostCommas = 3 * mostRows + 3;
const mostBrackets = mostRows + 1;
const deepest = 3;

/**
 * An index of the whole public catalog that one phone can hand to another as a file. A file is accepted only
 * when it is, byte for byte, what this class would write: every failure is a `FormatError`.
 */
export class PortableCatalog {
  readonly revision: string;
  readonly rows: readonly PortableProduct[];
  private _searchTexts: readonly string[] | undefined;

  constructor(revision: string, rows: readonly PortableProduct[]) {
    const ids = new Set(rows.map((row) => row.id));
    const isSound =
      isCatalogRevision(revision) &&
      rows.length >= 1 &&
      rows.length <= mostRows &&
      ids.size === rows.length &&
      rows.every((row) => row.valid);
    if (!isSound) throw new FormatError('catalog rows');
    this.revision = revision;
    this.rows = [...rows];
  }

  static decode(bytes: Uint8Array): PortableCatalog {
    if (bytes.length === 0 || bytes.length > mostBytes) throw new FormatError('catalog size');
    checkShape(bytes);
    const parsed = parseJson(decodeUtf8(bytes) ?? '');
    if (parsed === undefined) throw new FormatError('catalog text');
    const file = objectMap(parsed);
    const { revision, rows } = file;
    if (
      Object.keys(file).length !== 4 ||
      file.kind !== kind ||
      typeof file.sha256 !== 'string' ||
      typeof revision !== 'string' ||
      !Array.isArray(rows)
    ) {
      throw new FormatError('catalog envelope');
    }
    const catalog = new PortableCatalog(revision, rows.map(readRow));
    const own = catalog.encode();
    if (own.length !== bytes.length || own.some((byte, at) => byte !== bytes[at])) {
      throw new FormatError('catalog checksum');
    }
    return catalog;
  }

  encode(): Uint8Array {
    const least = this.rows.reduce((sum, row) => sum + row.code.length + row.name.length + 6, 0);
    if (least > mostBytes) throw new FormatError('catalog size');
    // A broken half of a character is written as what UTF-8 makes of it, not as an escape.
    const rows = this.rows.map((row) => [row.id, row.code.toWellFormed(), row.name.toWellFormed()]);
    const content = { kind, revision: this.revision, rows };
    const digest = hex(sha256(encodeUtf8(JSON.stringify(content))));
    const bytes = encodeUtf8(JSON.stringify({ ...content, sha256: digest }));
    if (bytes.length > mostBytes) throw new FormatError('catalog size');
    return bytes;
  }

  /** The rows in which every word occurs, whatever keyboard wrote it; all rows for a blank text. */
  search(text: string): readonly PortableProduct[] {
    const query = fold(text).trim();
    if (query === '') return this.rows;
    const words = query.split(/\s+/);
    this._searchTexts ??= this.rows.map((row) => fold(`${row.name} ${row.code} ${row.id}`));
    const texts = this._searchTexts;
    return this.rows.filter((_, at) => words.every((word) => texts[at]?.includes(word)));
  }
}

function readRow(row: JsonValue): PortableProduct {
  const [id, code, name] = Array.isArray(row) && row.length === 3 ? row : [];
  if (!isInteger(id) || typeof code !== 'string' || typeof name !== 'string') {
    throw new FormatError('catalog row');
  }
  return new PortableProduct(id, code, name);
}

/** Refuses files that would take much memory to parse, before anything is parsed. */
function checkShape(bytes: Uint8Array): void {
  let inText = false;
  let escaped = false;
  let depth = 0;
  let commas = 0;
  let brackets = 0;
  for (const byte of bytes) {
    if (inText) {
      if (escaped) escaped = false;
      else if (byte === 0x5c) escaped = true;
      else if (byte === 0x22) inText = false;
    } else if (byte === 0x22) inText = true;
    else if (byte === 0x2c) {
      if (++commas > mostCommas) throw new FormatError('catalog size');
    } else if (byte === 0x7b || byte === 0x5b) {
      const isBrace = byte === 0x7b;
      if (!isBrace) brackets++;
      if (++depth > deepest || (isBrace && depth > 1) || brackets > mostBrackets) {
        throw new FormatError('catalog shape');
      }
    } else if (byte === 0x7d || byte === 0x5d) depth--;
  }
}

/** A zero-width non-joiner counts as a space. */
function fold(text: string): string {
  return localText(text).replaceAll('\u200c', ' ');
}
