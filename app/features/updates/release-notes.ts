import { FormatError } from '../../base/errors.ts';
import { hasKeys } from '../../base/has-keys.ts';
import type { JsonObject } from '../../base/json.ts';
import { utf8Length } from '../../base/utf8.ts';

/** In the order in which they are shown. */
export const releaseNoteKinds = ['feature', 'improvement', 'fix'] as const;
export type ReleaseNoteKind = (typeof releaseNoteKinds)[number];

const longestNote = 240;
const mostNotes = 12;
const mostBytes = 4096;

/** One thing that is new in a release. */
export class ReleaseNote {
  readonly kind: ReleaseNoteKind;
  readonly text: string;

  constructor(kind: ReleaseNoteKind, text: string) {
    this.kind = kind;
    this.text = text;
  }

  toJson(): JsonObject {
    return { kind: this.kind, text: this.text };
  }
}

/** What is new in a release: plain sentences that lead nowhere. */
export class ReleaseNotes {
  private static readonly _url =
    /(?:[a-z][a-z0-9+.-]*:\/\/|(?:https?|javascript|data|mailto|tel):|www\.|(?:[a-z0-9](?:[a-z0-9-]*[a-z0-9])?\.)+[a-z]{2,63}(?=$|[^a-z0-9_-]))/i;

  readonly highlights: readonly ReleaseNote[];

  constructor(highlights: readonly ReleaseNote[]) {
    this.highlights = highlights;
  }

  /** The notes in a release manifest; nothing when it has none. */
  static fromManifest(manifest: JsonObject): ReleaseNotes | undefined {
    return 'release_notes' in manifest ? ReleaseNotes.fromJson(manifest.release_notes) : undefined;
  }

  static fromJson(value: unknown): ReleaseNotes {
    if (!hasKeys(value, ['schema_version', 'locale', 'highlights']))
      throw new FormatError('Invalid release notes schema');
    const { schema_version: schema, locale, highlights } = value;
    if (schema !== 1 || locale !== 'fa-IR') throw new FormatError('Invalid release notes schema');
    if (!Array.isArray(highlights) || highlights.length === 0 || highlights.length > mostNotes)
      throw new FormatError('Invalid release notes highlights');
    const notes = new ReleaseNotes(highlights.map(readNote));
    if (utf8Length(JSON.stringify(notes.toJson())) > mostBytes)
      throw new FormatError('Release notes exceeded byte bounds');
    return notes;
  }

  /** Whether a text can be shown as a note: short, visible, without markup, tricks of direction or addresses. */
  static _validText(text: string): boolean {
    let isVisible = false;
    let length = 0;
    for (const character of text) {
      if (++length > longestNote || isForbidden(character.codePointAt(0) ?? 0)) return false;
      isVisible ||= !isBlank(character.codePointAt(0) ?? 0);
    }
    return isVisible && !/[<>]/.test(text) && !ReleaseNotes._url.test(text);
  }

  toJson(): JsonObject {
    return { schema_version: 1, locale: 'fa-IR', highlights: this.highlights.map((note) => note.toJson()) };
  }
}

function readNote(value: unknown): ReleaseNote {
  if (!hasKeys(value, ['kind', 'text'])) throw new FormatError('Invalid release note');
  const kind = releaseNoteKinds.find((known) => known === value.kind);
  if (!kind) throw new FormatError('Invalid release note kind');
  if (typeof value.text !== 'string' || !ReleaseNotes._validText(value.text))
    throw new FormatError('Invalid release note text');
  return new ReleaseNote(kind, value.text);
}

type Range = readonly [first: number, last: number];
const isIn = (ranges: readonly Range[]) => (code: number) =>
  ranges.some(([first, last]) => code >= first && code <= last);

/** Controls, halves of characters, and what changes the direction of a text or breaks its lines. */
const isForbidden = isIn([
  [0, 0x1f],
  [0x7f, 0x9f],
  [0xd800, 0xdfff],
  [0x61c, 0x61c],
  [0x200e, 0x200f],
  [0x2028, 0x202e],
  [0x2066, 0x2069],
]);

const isBlank = isIn([
  [0x20, 0x20],
  [0xa0, 0xa0],
  [0x1680, 0x1680],
  [0x2000, 0x200d],
  [0x202f, 0x202f],
  [0x205f, 0x2060],
  [0x3000, 0x3000],
  [0xfe00, 0xfe0f],
  [0xfeff, 0xfeff],
]);
