/**
 * JSON whose objects keep the order of their members, also for members named like numbers
 * (a plain object would sort those to the front). For the few stored records where the order says something.
 */
export type OrderedJson =
  null | boolean | number | string | readonly OrderedJson[] | ReadonlyMap<string, OrderedJson>;

/** Writes a value; `Map`s and plain objects both become objects. */
export function writeOrderedJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map((item) => writeOrderedJson(item ?? null)).join(',')}]`;
  if (typeof value === 'object' && value !== null) {
    const members: string[] = [];
    for (const [key, member] of value instanceof Map ? value : Object.entries(value)) {
      if (member !== undefined) members.push(`${JSON.stringify(String(key))}:${writeOrderedJson(member)}`);
    }
    return `{${members.join(',')}}`;
  }
  return JSON.stringify(value) ?? 'null';
}

/** Reads a text, every object as a `Map` in its written order; nothing when the text is not JSON. */
export function readOrderedJson(text: string): OrderedJson | undefined {
  try {
    JSON.parse(text); // refuses everything that is not JSON, so the reader below may trust the text
  } catch {
    return undefined;
  }
  return new Reader(text).value();
}

/** The members of an object; none of anything else. */
export function membersOf(value: OrderedJson | undefined): ReadonlyMap<string, OrderedJson> {
  return value instanceof Map ? value : new Map<string, OrderedJson>();
}

/** Turns a value back into plain objects, for readers that do not care about order. */
export function plainJson(value: OrderedJson): unknown {
  if (value instanceof Map)
    return Object.fromEntries([...value].map(([key, member]) => [key, plainJson(member)]));
  if (Array.isArray(value)) return value.map(plainJson);
  return value;
}

const scalar = /"(?:[^"\\]|\\.)*"|[^\s,\]}]+/y;

class Reader {
  private readonly _text: string;
  private _at = 0;

  constructor(text: string) {
    this._text = text;
  }

  value(): OrderedJson {
    this._skipSpace();
    const first = this._text[this._at];
    if (first === '{') return this._object();
    if (first === '[') return this._list();
    return this._scalar();
  }

  private _object(): OrderedJson {
    const members = new Map<string, OrderedJson>();
    this._at++;
    while (!this._ends('}')) {
      const key = this._scalar() as string;
      this._skipSpace();
      this._at++; // the colon
      members.set(key, this.value());
    }
    return members;
  }

  private _list(): OrderedJson {
    const items: OrderedJson[] = [];
    this._at++;
    while (!this._ends(']')) items.push(this.value());
    return items;
  }

  private _scalar(): OrderedJson {
    this._skipSpace();
    scalar.lastIndex = this._at;
    const text = scalar.exec(this._text)?.[0] ?? 'null';
    this._at += text.length;
    return JSON.parse(text) as OrderedJson;
  }

  /** Steps over a comma, or over the closing mark, which ends the object or list. */
  private _ends(mark: string): boolean {
    this._skipSpace();
    if (this._text[this._at] === ',') {
      this._at++;
      this._skipSpace();
      return false;
    }
    if (this._text[this._at] !== mark) return false;
    this._at++;
    return true;
  }

  private _skipSpace(): void {
    while (/\s/.test(this._text[this._at] ?? '')) this._at++;
  }
}
