import { FormatError } from '../../base/errors.ts';
import { type JsonValue, parseJson } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { utf8Length } from '../../base/utf8.ts';
import { PublicIntent, SettledIntent } from './content-intents.ts';
import { contentObject } from './content-quality-grant.ts';
import type { PreferencesContentIntentStore } from './preferences-content-intent-store.ts';

const mostOpen = 128;
const mostSettled = 256;
const mostBytes = 524_288;
const day = 86_400_000;

/** A change could not be written down; nothing has changed. */
export class JournalFailure extends Error {
  override readonly name = 'JournalFailure';
}

interface Intents {
  readonly open: Map<number, PublicIntent>;
  readonly settled: Map<number, SettledIntent>;
}

interface Write {
  /** The shop's clock; records that are a day old by it may make room. */
  readonly serverTime?: number | undefined;
  /** Room must be left for the answer to every request that is on its way. */
  readonly reserveSettlement?: boolean;
}

/**
 * Journal of this phone's requests for missing content: written before a request is sent, and again with the shop's
 * answer. What is in memory is what is stored.
 */
export class ContentIntentJournal {
  private readonly _store: PreferencesContentIntentStore;
  private readonly _onForgotten: (productId: number) => void;
  private readonly _writes = new SerialChain();
  private _intents: Intents = { open: new Map(), settled: new Map() };

  /** `onForgotten` hears of products whose settled request had to make room. */
  constructor(store: PreferencesContentIntentStore, onForgotten: (productId: number) => void) {
    this._store = store;
    this._onForgotten = onForgotten;
  }

  /** By product, in the order in which they were written down. */
  get open(): ReadonlyMap<number, PublicIntent> {
    return this._intents.open;
  }

  get settled(): ReadonlyMap<number, SettledIntent> {
    return this._intents.settled;
  }

  /** Fails, and takes nothing, when a single entry is broken. */
  async restore(): Promise<void> {
    const text = await this._store.read();
    if (text !== undefined) this._intents = readJournal(text);
  }

  /** Writes an open request down. An earlier one that is settled must be replaced expressly. */
  save(
    intent: PublicIntent,
    { replaceSettled = false, ...write }: Write & { replaceSettled?: boolean } = {},
  ) {
    return this._persist(({ open, settled }) => {
      if (replaceSettled) settled.delete(intent.productId);
      if (settled.has(intent.productId)) throw new JournalFailure();
      open.set(intent.productId, intent);
    }, write);
  }

  /** Puts the shop's answer in the place of the request that it belongs to. */
  saveSettlement(answered: SettledIntent): Promise<void> {
    return this._persist(({ open, settled }) => {
      const { productId, body } = answered;
      const sent = open.get(productId)?.body;
      if (!sent || JSON.stringify(sent) !== JSON.stringify(body)) throw new JournalFailure();
      open.delete(productId);
      settled.set(productId, answered);
    });
  }

  private _persist(
    mutate: (intents: Intents) => void,
    { serverTime, reserveSettlement = false }: Write = {},
  ): Promise<void> {
    return this._writes.run(async () => {
      const before = this._intents;
      const next = { open: new Map(before.open), settled: new Map(before.settled) };
      mutate(next);
      if (next.open.size > mostOpen) throw new JournalFailure();
      const old = serverTime === undefined ? [] : oldest(next.settled, serverTime);
      let text = journalText(next);
      while (isTooMuch(next, text, reserveSettlement)) {
        const record = old.shift();
        if (!record) throw new JournalFailure();
        next.settled.delete(record.productId);
        text = journalText(next);
      }
      try {
        await this._store.write(text);
      } catch {
        throw new JournalFailure();
      }
      this._intents = next;
      for (const productId of before.settled.keys())
        if (!next.settled.has(productId) && !next.open.has(productId)) this._onForgotten(productId);
    });
  }
}

function oldest(settled: ReadonlyMap<number, SettledIntent>, serverTime: number): SettledIntent[] {
  return [...settled.values()]
    .filter(({ settledAt }) => settledAt + day <= serverTime)
    .sort((a, b) => a.settledAt - b.settledAt);
}

function isTooMuch(intents: Intents, text: string, reserveSettlement: boolean): boolean {
  const { size } = intents.settled;
  const dispatching = countDispatching(intents);
  return (
    size > mostSettled ||
    ((reserveSettlement || dispatching > 0) && size + dispatching > mostSettled) ||
    utf8Length(text) > mostBytes
  );
}

function countDispatching({ open }: Intents): number {
  return [...open.values()].filter(({ body }) => body).length;
}

function journalText({ open, settled }: Intents): string {
  return JSON.stringify({
    schema_version: 2,
    intents: [...open.values()].map((intent) => intent.toJson()),
    settled: [...settled.values()].map((record) => record.toJson()),
  });
}

function readJournal(text: string): Intents {
  if (utf8Length(text) > mostBytes) throw new FormatError('Content journal exceeded its bound');
  const json = contentObject(parseJson(text));
  const { schema_version: version } = json;
  const isLegacy = version === 1;
  const isJournal =
    (isLegacy || version === 2) &&
    Object.keys(json).length === (isLegacy ? 2 : 3) &&
    isList(json.intents, mostOpen) &&
    (isLegacy || isList(json.settled, mostSettled));
  if (!isJournal) throw new FormatError('Invalid content journal');
  const intents: Intents = { open: new Map(), settled: new Map() };
  const ids = new Set<string>();
  for (const item of json.intents as JsonValue[]) {
    const intent = PublicIntent.fromJson(contentObject(item), isLegacy);
    if (intents.open.has(intent.productId) || ids.has(intent.intentId))
      throw new FormatError('Duplicate content journal product');
    ids.add(intent.intentId);
    intents.open.set(intent.productId, intent);
  }
  for (const item of isLegacy ? [] : (json.settled as JsonValue[])) {
    const record = SettledIntent.fromJson(contentObject(item));
    const { productId, body } = record;
    if (intents.open.has(productId) || intents.settled.has(productId) || ids.has(body.intent_id))
      throw new FormatError('Duplicate settled content intent');
    ids.add(body.intent_id);
    intents.settled.set(productId, record);
  }
  if (intents.settled.size + countDispatching(intents) > mostSettled && !isLegacy)
    throw new FormatError('Invalid content settlement reservation');
  return intents;
}

function isList(value: JsonValue | undefined, most: number): boolean {
  return Array.isArray(value) && value.length <= most;
}
