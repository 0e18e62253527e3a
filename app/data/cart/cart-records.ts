import { type OrderedJson, readOrderedJson, writeOrderedJson } from '../../base/ordered-json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { CartRecord } from './cart-record.ts';
import type { SecureCartVault } from './secure-cart-vault.ts';

/** Whose cart it is: the text of an account's id, or this. */
export const guest = 'guest';

/** While the records are behind, no other words about the cart would be true. */
export const notStoredMessage = 'ذخیره تغییرات سبد انجام نشد. دوباره تلاش کنید.';

/** The carts of everybody who has used this device, and the one text in which they are stored. */
export class CartRecords {
  private readonly _vault: SecureCartVault;
  private readonly _pause: () => Promise<void>;
  private readonly _writes = new SerialChain();
  private _nextWrite: Promise<void> | undefined;
  private _byOwner = new Map<string, CartRecord>();
  private _stored = false;
  private _isBehind = false;

  /** `pause` comes before each write. */
  constructor(vault: SecureCartVault, pause: () => Promise<void>) {
    this._vault = vault;
    this._pause = pause;
  }

  /** The last write has failed: nobody but this run knows what the shopper has done since. */
  get isBehind(): boolean {
    return this._isBehind;
  }

  /** Everything has been stored at least once. */
  get stored(): boolean {
    return this._stored;
  }

  get all(): readonly CartRecord[] {
    return [...this._byOwner.values()];
  }

  /**
   * Reads what earlier runs left; whether there was anything. A text that is no JSON counts as nothing: it will
   * never heal, and would keep every later cart from being stored.
   */
  async load(): Promise<boolean> {
    const value = readOrderedJson((await this._vault.read()) ?? '{}');
    const accounts = value instanceof Map ? (value.get('accounts') as OrderedJson | undefined) : undefined;
    const records = accounts instanceof Map ? [...accounts] : [];
    this._byOwner = new Map(records.map(([owner, record]) => [owner, CartRecord.read(record)]));
    return this._byOwner.size > 0;
  }

  find(owner: string): CartRecord | undefined {
    return this._byOwner.get(owner);
  }

  /** The owner's record; a new one when there is none. */
  of(owner: string): CartRecord {
    const known = this._byOwner.get(owner);
    if (known) return known;
    const record = new CartRecord();
    this._byOwner.set(owner, record);
    return record;
  }

  /** Begins the owner's cart anew. */
  reset(owner: string): void {
    this._byOwner.set(owner, new CartRecord());
  }

  /** Stores everything, after all earlier writes and as it is by then; whoever asks until then shares the write. */
  save(): Promise<void> {
    this._nextWrite ??= this._writes.run(() => this._write());
    return this._nextWrite;
  }

  /** Ends only when the device would remember the present state: to be awaited before a batch is sent. */
  async ensureSaved(): Promise<void> {
    if (this._isBehind) await this.save();
  }

  private async _write(): Promise<void> {
    await this._pause();
    this._nextWrite = undefined;
    const accounts = new Map([...this._byOwner].map(([owner, record]) => [owner, record.toJson()]));
    try {
      await this._vault.write(writeOrderedJson({ accounts }));
      this._stored = true;
      this._isBehind = false;
    } catch (error) {
      this._isBehind = true;
      throw error;
    }
  }
}
