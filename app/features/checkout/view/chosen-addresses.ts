import type { AppState } from '../../../app-state/app-state.ts';
import { objectMap } from '../../../base/json.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import type { SavedAddress } from '../../addresses/saved-address.ts';
import type { SavedAddressList } from '../../addresses/saved-address-list.ts';
import { SavedAddressRepository } from '../../addresses/saved-address-repository.ts';
import type { NewChoices } from '../checkout-choices.ts';
import type { CheckoutController } from '../checkout-controller.ts';
import { isFilled } from '../order-operation.ts';

const addressRoles = ['billing', 'shipping'] as const;
export type AddressRole = (typeof addressRoles)[number];

/** The addresses of the account's book that an order goes to. What an earlier run has chosen is held against the book. */
export class ChosenAddresses {
  private readonly _hub: AppState;
  private readonly _checkout: Readonly<CheckoutController>;
  private readonly _notify: () => void;
  private _all: ReadonlyMap<AddressRole, SavedAddress> = new Map();
  /** The reading of the book that is under way; whether the choices fit it by its end. */
  private _reading: Promise<boolean> | undefined;
  private _isRead = false;
  private _isCutOff = false;

  constructor(hub: AppState, checkout: Readonly<CheckoutController>, notify: () => void) {
    this._hub = hub;
    this._checkout = checkout;
    this._notify = notify;
  }

  get all(): ReadonlyMap<AddressRole, SavedAddress> {
    return this._all;
  }

  /** For this one nothing is chosen yet. */
  get missing(): AddressRole | undefined {
    const roles: readonly AddressRole[] = this._checkout.choices.differentAddress
      ? addressRoles
      : ['billing'];
    return roles.find((role) => !this._all.has(role));
  }

  get isReading(): boolean {
    return this._reading !== undefined;
  }

  get isRead(): boolean {
    return this._isRead;
  }

  /** The book is missing because the shop was out of reach or busy. */
  get isCutOff(): boolean {
    return this._isCutOff;
  }

  choose(role: AddressRole, address: SavedAddress): void {
    const { _checkout: checkout } = this;
    this._show(role, address);
    checkout.choose({
      addressSelection: { ...checkout.choices.addressSelection, [role]: address.selection },
    });
  }

  setDifferent(isDifferent: boolean): void {
    if (isDifferent) this._checkout.choose({ differentAddress: true });
    else this._drop('shipping', { differentAddress: false });
  }

  /** The shopper comes from the book without an address: what was chosen before may have changed there, or be gone. */
  async review(): Promise<void> {
    const { _all: chosen, _checkout: checkout } = this;
    if (chosen.size === 0) return;
    const book = await this._readBook();
    if (checkout.disposed || checkout.hasOpenOperation || this._all !== chosen) return;
    for (const [role, { id, revision }] of chosen) {
      const known = book.byId(id);
      if (!known) this._drop(role);
      else if (known.revision !== revision) this.choose(role, known);
    }
  }

  /** Brings the kept choices in line with the book as it is now; false when it could not be read. */
  async read(): Promise<boolean> {
    const { _checkout: checkout } = this;
    // A checkout that could not be loaded says why, and begins anew.
    const isOpen = !checkout.disposed && isFilled(checkout.snapshot) && !checkout.hasOpenOperation;
    if (!isOpen || !this._hub.capability('native_saved_addresses')) return false;
    this._isCutOff = false;
    this._reading ??= this._match()
      // Without the book the choices stay as they are, and the next step reads it again.
      .then(
        () => true,
        (error: unknown) => {
          this._isCutOff = isPassing(error);
          return false;
        },
      )
      .finally(() => {
        this._reading = undefined;
        this._notify();
      });
    this._notify();
    this._isRead = await this._reading;
    return this._isRead;
  }

  private async _match(): Promise<void> {
    const { _checkout: checkout } = this;
    const book = await this._readBook();
    if (checkout.disposed) return;
    const addressSelection = { ...checkout.choices.addressSelection };
    let hasChanged = false;
    for (const role of addressRoles) {
      const stored = objectMap(addressSelection[role]);
      const known = book.byId(stored.id);
      const isChosen = this._all.has(role);
      if (known && known.revision === stored.revision) {
        if (!isChosen) this._show(role, known);
      } else if (isChosen) continue;
      else if (isFilled(stored)) {
        delete addressSelection[role];
        hasChanged = true;
      } else if (role === 'billing') {
        const usual = book.byId(book.defaults.billing_id);
        if (!usual) continue;
        this._show(role, usual);
        addressSelection.billing = usual.selection;
        hasChanged = true;
      }
    }
    if (hasChanged) checkout.choose({ addressSelection });
  }

  private _readBook(): Promise<SavedAddressList> {
    const { auth, platform } = this._hub;
    return new SavedAddressRepository(auth, platform.secureStore).list();
  }

  private _drop(role: AddressRole, choices: NewChoices = {}): void {
    const { _checkout: checkout } = this;
    this._all = new Map([...this._all].filter(([other]) => other !== role));
    const { [role]: _, ...addressSelection } = checkout.choices.addressSelection;
    checkout.choose({ ...choices, addressSelection });
  }

  private _show(role: AddressRole, address: SavedAddress): void {
    this._all = new Map(this._all).set(role, address);
  }
}
