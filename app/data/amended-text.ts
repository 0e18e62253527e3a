import { type OrderedJson, readOrderedJson, writeOrderedJson } from '../base/ordered-json.ts';
import { requestUuid } from '../base/uuid.ts';

type Members = ReadonlyMap<string, OrderedJson>;

/** Once more than one in so many entries has changed, the long text is written anew. */
const leastUnchanged = 8;

export interface Amendment {
  readonly json: object;
  readonly changed: number;
  /** How many entries there are, with those that have not changed. */
  readonly entries: number;
}

interface Manner<T> {
  readonly whole: (value: T) => object;
  /** What has become of the former value; nothing when only the whole can tell. */
  readonly changes: (before: T, value: T) => Amendment | undefined;
  readonly writeWhole: (text: string) => Promise<void>;
  readonly writeChanges: (text: string) => Promise<void>;
}

/**
 * A long text that is seldom written. Beside it lies a short one with what has changed since, which names the other, so
 * that it never counts for another one. Each write replaces one of the two.
 */
export class AmendedText<T> {
  private readonly _manner: Manner<T>;
  /** What the long text holds; nothing when that is not certain. */
  private _whole: { readonly edition: string; readonly value: T } | undefined;
  /** Says what lies beside it; nothing when that is not certain. */
  private _changes: string | undefined;

  constructor(manner: Manner<T>) {
    this._manner = manner;
  }

  /** The members of both texts, those of the short one if it belongs to the other. What is no JSON counts as empty. */
  static read(whole: string | undefined, changes: string | undefined): readonly [Members, Members?] {
    const [members, since] = [membersOf(whole), membersOf(changes)];
    const isAmended = since.has('edition') && since.get('edition') === members.get('edition');
    return isAmended ? [members, since] : [members];
  }

  /** Ends when both texts together hold the value. */
  async write(value: T): Promise<void> {
    const changes = this._changesTo(value);
    if (changes === undefined) return this._writeWhole(value);
    if (changes === this._changes) return;
    this._changes = undefined;
    await this._manner.writeChanges(changes);
    this._changes = changes;
  }

  private async _writeWhole(value: T): Promise<void> {
    const edition = requestUuid();
    this._whole = undefined;
    await this._manner.writeWhole(writeOrderedJson({ ...this._manner.whole(value), edition }));
    this._whole = { edition, value };
    this._changes = this._changesTo(value);
  }

  private _changesTo(value: T): string | undefined {
    if (!this._whole) return undefined;
    const { edition, value: before } = this._whole;
    const changes = this._manner.changes(before, value);
    if (!changes || changes.changed * leastUnchanged > changes.entries) return undefined;
    return writeOrderedJson({ ...changes.json, edition });
  }
}

function membersOf(text = ''): Members {
  const value = readOrderedJson(text);
  return value instanceof Map ? value : new Map<string, OrderedJson>();
}
