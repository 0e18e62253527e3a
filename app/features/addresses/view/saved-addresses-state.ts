import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { isPassing } from '../../../data/shop-failures.ts';
import { addressFailureMessage } from '../address-failure.ts';
import type { SavedAddressList } from '../saved-address-list.ts';
import type { SavedAddressRepository } from '../saved-address-repository.ts';

/** State of the address book's page. While a write is pending, or may be, nothing else can be written. */
export class SavedAddressesState extends ChangeNotifier {
  isCutOff = false;
  readonly repository: SavedAddressRepository;
  private _list: SavedAddressList | undefined;
  private _busy = false;
  private _pending = false;
  private _error: string | undefined;

  constructor(repository: SavedAddressRepository) {
    super();
    this.repository = repository;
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
    try {
      await action?.();
      this._list = await this.repository.list();
      this.isCutOff = false;
    } catch (error) {
      this._error = addressFailureMessage(error);
      this.isCutOff = isPassing(error);
    }
    this._pending = await isOpen(this.repository);
    this._busy = false;
    this.notifyListeners();
  }

  /** Only reads the book, and shows nothing of that until it is there. */
  async heal(): Promise<void> {
    const list = await this.repository.list().catch(() => undefined);
    if (!list || this._busy || !this.isCutOff) return; // the shopper was quicker
    this._list = list;
    this._error = undefined;
    this.isCutOff = false;
    this.notifyListeners();
  }
}

/** Whether the journal holds a write without an outcome. */
export async function isOpen(repository: SavedAddressRepository): Promise<boolean> {
  try {
    return Object.keys(await repository.pending()).length > 0;
  } catch {
    return true; // to be on the safe side
  }
}
