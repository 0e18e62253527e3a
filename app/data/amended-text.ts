import { type OrderedJson, readOrderedJson, writeOrderedJson } from '../base/ordered-json.ts';
import { requestUuid } from '../base/uuid.ts';

type Members = ReadonlyMap<string, OrderedJson>;

/** Once more than one in so many entries has changed, the long text is written anew, if that is the cheaper way. */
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
  private _whole: { readonly edition: string; readonly value: T; readonly length: number } | undefined;
  /** Says what lies beside it; nothing when that is not certain. */
  private _changes: string | undefined;
  /** What all the short texts beside this long one have cost. */
  private _spent = 0;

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
    if (changes && changes.text === this._changes) return;
    if (changes?.areFew) return this._writeChanges(changes.text);
    const edition = requestUuid();
    const whole = writeOrderedJson({ ...this._manner.whole(value), edition });
    // Of a great many changes that come one after another, each would otherwise cost the long text. One that has become
    // much shorter is worth its price: every start reads it.
    const isCheaper = changes && this._spent + changes.text.length < whole.length;
    if (isCheaper && (this._whole?.length ?? 0) < 2 * whole.length) return this._writeChanges(changes.text);
    this._whole = undefined;
    await this._manner.writeWhole(whole);
    this._whole = { edition, value, length: whole.length };
    this._spent = 0;
    this._changes = this._changesTo(value)?.text;
  }

  private async _writeChanges(text: string): Promise<void> {
    this._changes = undefined;
    this._spent += text.length;
    await this._manner.writeChanges(text);
    this._changes = text;
  }

  private _changesTo(value: T): { readonly text: string; readonly areFew: boolean } | undefined {
    if (!this._whole) return undefined;
    const { edition, value: before } = this._whole;
    const changes = this._manner.changes(before, value);
    if (!changes || (changes.changed > 0 && changes.changed >= changes.entries)) return undefined;
    const areFew = changes.changed * leastUnchanged <= changes.entries;
    return { text: writeOrderedJson({ ...changes.json, edition }), areFew };
  }
}

function membersOf(text = ''): Members {
  const value = readOrderedJson(text);
  return value instanceof Map ? value : new Map<string, OrderedJson>();
}
