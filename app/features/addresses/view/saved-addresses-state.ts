import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { addressFailureMessage, isRefusedWrite, isUndecided } from '../address-failure.ts';
import type { SavedAddress } from '../saved-address.ts';
import type { SavedAddressList } from '../saved-address-list.ts';
import type { SavedAddressRepository } from '../saved-address-repository.ts';

/**
 * What the page of the address book knows. As long as the outcome of a write is open, nothing else can be written;
 * that it can't be found out counts as open too.
 */
export class SavedAddressesState extends ChangeNotifier {
  isCutOff = false;
  readonly repository: SavedAddressRepository;
  private readonly _onSettled: (address: SavedAddress) => void;
  private _healing: Promise<void> | undefined;
  private _list: SavedAddressList | undefined;
  private _busy = false;
  private _pending = false;
  private _error: string | undefined;

  /** `onSettled` hears of an address whose earlier save has turned out well. */
  constructor(
    repository: SavedAddressRepository,
    onSettled: (address: SavedAddress) => void = () => undefined,
  ) {
    super();
    this.repository = repository;
    this._onSettled = onSettled;
  }

  /** The book as it was last read; nothing until that has worked once. */
  get list(): SavedAddressList | undefined {
    return this._list;
  }

  get busy(): boolean {
    return this._busy;
  }

  /** The outcome of an earlier write is open. */
  get pending(): boolean {
    return this._pending;
  }

  get error(): string | undefined {
    return this._error;
  }

  /** Does something with the book, if anything, and reads it anew. One at a time; a call meanwhile does nothing. */
  async run(action?: () => Promise<unknown>): Promise<void> {
    if (this._busy) return;
    this._busy = true;
    this._error = undefined;
    this.notifyListeners();
    await this._healing;
    await this._do(action);
    this._busy = false;
    this.notifyListeners();
  }

  /** Finds out what has become of an earlier write. */
  settle(): Promise<void> {
    return this.run(this._recover);
  }

  /** Does what `settle` does, or only reads the book, and shows nothing of it until it has worked. */
  async heal(): Promise<void> {
    if (this._busy) return;
    this._healing = this._do(this._pending ? this._recover : undefined);
    await this._healing;
    this._healing = undefined;
    this.notifyListeners();
  }

  private readonly _recover = async (): Promise<void> => {
    const address = await this.repository.recover();
    if (address && !this.disposed) this._onSettled(address);
  };

  private async _do(action?: () => Promise<unknown>): Promise<void> {
    try {
      await action?.();
      await this._read();
      this._error = undefined;
      this.isCutOff = false;
    } catch (error) {
      this._error = addressFailureMessage(error);
      this.isCutOff = isPassing(error) || (action === this._recover && isUndecided(error));
      // Otherwise the next write would be refused for the same reason.
      if (isRefusedWrite(error)) await this._read().catch(() => undefined);
    }
    this._pending = await isOpen(this.repository);
    // The shopper need not ask about it.
    if (this._error === undefined) this.isCutOff = this._pending;
  }

  private async _read(): Promise<void> {
    this._list = await this.repository.list();
  }
}

/** Whether a write is recorded whose outcome nobody knows. */
export async function isOpen(repository: SavedAddressRepository): Promise<boolean> {
  try {
    return Object.keys(await repository.pending()).length > 0;
  } catch {
    return true; // to be on the safe side
  }
}
