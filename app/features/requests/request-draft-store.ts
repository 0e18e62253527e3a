import { ArgumentError, FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectList, parseJson } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { NotStored } from '../../data/not-stored.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { RequestDraft } from './request-draft.ts';
import { RequestFormSchema } from './request-form-schema.ts';
import { SentRequest } from './sent-request.ts';

/** Where drafts lie: texts that are encrypted at rest. */
export type SecureDraftVault = Pick<SecureStore, 'read' | 'write'>;

/** What is stored can never be read again. */
export class UnreadableRecord extends FormatError {}

const keptRequests = 100;

/** Whoever writes into a vault waits for those before: a page that opens finds what the last one has left. */
const queues = new WeakMap<SecureDraftVault, SerialChain>();

/** What the phone remembers of an account's requests: a draft for each form, the forms, and the last list. */
export class RequestDraftStore {
  private readonly _vault: SecureDraftVault;
  private readonly _queue: SerialChain;

  constructor(vault: SecureDraftVault) {
    this._vault = vault;
    this._queue = queues.get(vault) ?? new SerialChain();
    queues.set(vault, this._queue);
  }

  /** An upload never goes on by itself: what was stored while it ran comes back as paused. */
  async read(owner: number, formType: string): Promise<RequestDraft | undefined> {
    const stored = await this._read(draftKey(owner, formType));
    if (stored === undefined) return undefined;
    if (!isJsonObject(stored)) throw new UnreadableRecord('Unreadable draft');
    const draft = readDraft(stored);
    if (draft.owner !== owner || draft.formType !== formType) throw new FormatError('Draft scope mismatch');
    if (draft.state === 'uploading') draft.state = 'paused';
    return draft;
  }

  /** Stores the draft as it is at this moment. */
  async save(draft: RequestDraft): Promise<void> {
    await this._write(draftKey(draft.owner, draft.formType), draft.toJson());
  }

  async cacheSchema(schema: RequestFormSchema): Promise<void> {
    await this._write(schemaKey(schema.id), schema.json);
  }

  async cachedSchema(formType: string): Promise<RequestFormSchema | undefined> {
    const stored = await this._read(schemaKey(formType));
    if (stored === undefined) return undefined;
    const schema = isJsonObject(stored) && new RequestFormSchema(stored);
    if (!schema || schema.fields.length === 0) throw new UnreadableRecord('Unreadable form');
    return schema;
  }

  async saveHistory(owner: number, requests: readonly SentRequest[]): Promise<void> {
    const kept = requests.slice(0, keptRequests).map(({ json }) => json);
    await this._write(historyKey(owner), kept);
  }

  async history(owner: number): Promise<SentRequest[]> {
    return objectList(await this._read(historyKey(owner))).map((request) => new SentRequest(request));
  }

  private async _read(key: string): Promise<JsonValue | undefined> {
    await this._queue.idle();
    const text = await this._vault.read(key);
    if (text === undefined) return undefined;
    const value = parseJson(text);
    if (value === undefined) throw new UnreadableRecord('Unreadable record');
    return value;
  }

  private _write(key: string, value: JsonValue): Promise<void> {
    const text = JSON.stringify(value);
    return this._queue.run(() => this._vault.write(key, text).catch(NotStored.tell));
  }
}

function readDraft(json: JsonObject): RequestDraft {
  // What belongs to nobody, or to no form, was never written by a store.
  if (json.owner === undefined || json.form_type === undefined)
    throw new UnreadableRecord('Unreadable draft');
  try {
    return RequestDraft.fromJson(json);
  } catch (error) {
    throw new UnreadableRecord('Unreadable draft', { cause: error });
  }
}

function draftKey(owner: number, formType: string): string {
  return `zelvora.request-draft.${checkedOwner(owner, formType)}.${formType}`;
}

function schemaKey(formType: string): string {
  return `zelvora.request-schema.${formType}`;
}

function historyKey(owner: number): string {
  return `zelvora.request-history.${checkedOwner(owner, 'history')}`;
}

function checkedOwner(owner: number, scope: string): number {
  if (!Number.isSafeInteger(owner) || owner < 1 || !/^[a-z_]{1,40}$/.test(scope))
    throw new ArgumentError('Invalid draft scope');
  return owner;
}
