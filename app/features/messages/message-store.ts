import { ArgumentError, FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, objectMap, parseJson } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import type { SecureStore } from '../../platform/platform.ts';

export type MessageVault = Pick<SecureStore, 'read' | 'write'>;

/** One write queue for each vault: a page that opens reads what the last one has written. */
const queues = new WeakMap<MessageVault, SerialChain>();

/** Persists an account's conversations in the secure store: drafts, newest messages, and pending writes. */
export class MessageStore {
  private readonly _vault: MessageVault;
  private readonly _queue: SerialChain;

  constructor(vault: MessageVault) {
    this._vault = vault;
    this._queue = queues.get(vault) ?? new SerialChain();
    queues.set(vault, this._queue);
  }

  /** An empty record where there is none. A `FormatError` means that what is stored can never be read. */
  async read(owner: number, scope: string): Promise<JsonObject> {
    const key = keyOf(owner, scope);
    await this._queue.idle();
    const text = await this._vault.read(key);
    if (text === undefined) return {};
    const stored = parseJson(text);
    if (!isJsonObject(stored)) throw new FormatError('Unreadable support record');
    if (stored.owner !== owner) throw new FormatError('Support owner mismatch');
    return objectMap(stored.value);
  }

  /** Stores the record as it is at this moment. */
  async write(owner: number, scope: string, record: JsonObject): Promise<void> {
    const key = keyOf(owner, scope);
    const text = JSON.stringify({ owner, value: record });
    await this._queue.run(() => this._vault.write(key, text));
  }
}

function keyOf(owner: number, scope: string): string {
  if (!Number.isSafeInteger(owner) || owner < 1 || !/^[a-z0-9-]{1,70}$/.test(scope))
    throw new ArgumentError('Invalid support scope');
  return `zelvora.messages.${owner}.${scope}`;
}
