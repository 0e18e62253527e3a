import { type JsonObject, objectMap, parseObject } from '../../app/base/json.ts';
import type { Shop } from '../../sample-shop/shop.ts';
import { type FoundFault, isSame, type Quantities, textOf } from './ledger.ts';

export const draftNames = ['address-draft', 'request-draft', 'messages'] as const;
export type DraftName = (typeof draftNames)[number];

const scopes = { 'address-draft': 'billing', 'request-draft': 'pcb', messages: 'new' } as const;

export function draftKey(name: DraftName, account: number): string {
  return `zelvora.${name}.${account}.${scopes[name]}`;
}

/** The phone remembers the form of a request. */
export const requestForm = {
  key: 'zelvora.request-schema.pcb',
  text: JSON.stringify({ id: 'pcb', fields: [{ key: 'words' }, { key: 'layers', default: '2' }] }),
} as const;

/** A draft as its page stores it; `words` are the shopper's, and without them only the page's own is left of it. */
export function draftText(name: DraftName, owner: number, words: string, isSent: boolean): string {
  const typed: JsonObject = { words };
  const drafts = {
    'address-draft': {
      owner,
      pending: isSent ? { id: words } : null,
      working: typed,
      server: { words: '' },
    },
    'request-draft': {
      owner,
      form_type: 'pcb',
      request_id: words,
      state: isSent ? 'submitting' : 'editing',
      values: { ...typed, layers: '2' },
      attachment: null,
      submitted_payload: null,
    },
    messages: { owner, value: { draft: typed, pending: isSent ? { id: words } : {}, ticket: {} } },
  };
  return JSON.stringify(drafts[name]);
}

function wordsOf(text: string | undefined): string {
  const { working, values, value } = parseObject(text);
  const { words = '' } = {
    ...objectMap(working),
    ...objectMap(values),
    ...objectMap(objectMap(value).draft),
  };
  return String(words);
}

/** Keeps books of what both accounts had, and compares them with what is there in the end. */
export class MergeBook {
  /** How often the shopper has confirmed a merge. */
  count = 0;
  private readonly _shop: Shop;
  private readonly _source: number;
  private readonly _target: number;
  private readonly _carts: ReadonlyMap<number, Quantities>;
  private _entries: ReadonlyMap<string, string> = new Map();
  private _isStranded = false;

  constructor(shop: Shop, source: number, target: number) {
    this._shop = shop;
    this._source = source;
    this._target = target;
    this._carts = new Map([source, target].map((account) => [account, this._cart(account)]));
  }

  get isMerged(): boolean {
    return this._shop.accounts.state(this._source).status === 'merged';
  }

  /** What the application has started on: with the session of an account that is gone, the journal leads on. */
  started(entries: ReadonlyMap<string, string>): void {
    const { profile } = parseObject(entries.get('zelvora.native-session'));
    const isGone = this.isMerged && objectMap(profile).id === this._source;
    if (isGone && !entries.has('zelvora.pending-account-merge')) this._isStranded = true;
  }

  /** What the phone holds at the very end. */
  found(entries: ReadonlyMap<string, string>): void {
    this._entries = entries;
  }

  /** Either everything of both accounts is in one, or each has what it had. */
  compare(): FoundFault | undefined {
    if (this._isStranded) return { kind: 'lost', text: 'the way into the merged account' };
    return this._compareCarts() ?? draftNames.map((name) => this._compareDrafts(name)).find(Boolean);
  }

  private _compareCarts(): FoundFault | undefined {
    const wanted = new Map(this._carts);
    if (this.isMerged) {
      const sum = new Map(wanted.get(this._target));
      for (const [id, quantity] of wanted.get(this._source) ?? []) sum.set(id, (sum.get(id) ?? 0) + quantity);
      wanted.set(this._target, sum).set(this._source, new Map());
    }
    for (const [account, lines] of wanted) {
      const held = this._cart(account);
      if (!isSame(lines, held))
        return { kind: 'lost', text: `cart ${textOf(held)} instead of ${textOf(lines)}` };
    }
    return undefined;
  }

  /** The words begin with the number of the account in which they were written. */
  private _compareDrafts(name: DraftName): FoundFault | undefined {
    const [own, open] = [this._source, this._target].map((account) =>
      wordsOf(this._entries.get(draftKey(name, account))),
    );
    const fault = (kind: FoundFault['kind']) => ({ kind, text: `${name}: "${own}" and "${open}"` });
    const isCopy = open?.startsWith(`${this._source}:`) ?? false;
    if (!this.isMerged) return isCopy ? fault('doubled') : undefined;
    return own && !open ? fault('lost') : undefined;
  }

  private _cart(account: number): Quantities {
    const { carts } = this._shop;
    return carts.quantities(carts.ofAccount(account));
  }
}
