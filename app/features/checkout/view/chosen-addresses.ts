import type { AppState } from '../../../app-state/app-state.ts';
import { isFilledObject, objectMap } from '../../../base/json.ts';
import { isPassing } from '../../../data/shop-failures.ts';
import type { SavedAddress } from '../../addresses/saved-address.ts';
import type { SavedAddressList } from '../../addresses/saved-address-list.ts';
import { SavedAddressRepository } from '../../addresses/saved-address-repository.ts';
import type { CheckoutController } from '../checkout-controller.ts';

const addressRoles = ['billing', 'shipping'] as const;
export type AddressRole = (typeof addressRoles)[number];

/** The addresses of the account's book that an order goes to. What an earlier run has chosen is held against the book. */
export class ChosenAddresses {
  /** The book is missing because the shop was out of reach or busy. */
  isCutOff = false;
  /** Which address is the usual one is not known yet. */
  isAwaited: boolean;
  private readonly _hub: AppState;
  private readonly _checkout: Readonly<CheckoutController>;
  private _all: ReadonlyMap<AddressRole, SavedAddress> = new Map();

  constructor(hub: AppState, checkout: Readonly<CheckoutController>) {
    this._hub = hub;
    this._checkout = checkout;
    this.isAwaited = hub.capability('native_saved_addresses');
  }

  get all(): ReadonlyMap<AddressRole, SavedAddress> {
    return this._all;
  }

  /** For this one nothing is chosen yet. */
  get missing(): AddressRole | undefined {
    const roles: readonly AddressRole[] = this._checkout.differentAddress ? addressRoles : ['billing'];
    return roles.find((role) => !this._all.has(role));
  }

  choose(role: AddressRole, address: SavedAddress): void {
    const { addressSelection } = this._checkout;
    this._show(role, address);
    this._checkout.choose({ addressSelection: { ...addressSelection, [role]: address.selection } });
  }

  setDifferent(isDifferent: boolean): void {
    if (isDifferent) {
      this._checkout.choose({ differentAddress: true });
      return;
    }
    this._all = new Map([...this._all].filter(([role]) => role !== 'shipping'));
    const { shipping: _, ...addressSelection } = this._checkout.addressSelection;
    this._checkout.choose({ differentAddress: false, addressSelection });
  }

  /** Brings the choices in line with the book as it is now. Without the book they stay as they are. */
  async read(asked?: Promise<SavedAddressList>): Promise<void> {
    const { _hub: hub, _checkout: checkout } = this;
    const isWanted = checkout.isLoaded && !checkout.operation;
    if (!isWanted || !hub.capability('native_saved_addresses')) return;
    try {
      this.isCutOff = false;
      const book = await (asked ?? this._list());
      if (!checkout.disposed) this._match(book);
    } catch (error) {
      this.isCutOff = isPassing(error);
    }
    this.isAwaited = false;
  }

  /** Asks for the book while the checkout is on its way. */
  ask(): Promise<SavedAddressList> | undefined {
    if (!this._hub.capability('native_saved_addresses')) return undefined;
    const book = this._list();
    book.catch(() => undefined); // told by `read`, if anybody still wants it
    return book;
  }

  private _list(): Promise<SavedAddressList> {
    const { auth, platform } = this._hub;
    return new SavedAddressRepository(auth, platform.secureStore).list();
  }

  private _match(book: SavedAddressList): void {
    const { _checkout: checkout } = this;
    const addressSelection = { ...checkout.addressSelection };
    let hasChanged = false;
    for (const role of addressRoles) {
      const stored = objectMap(addressSelection[role]);
      const known = book.byId(stored.id);
      if (known && known.revision === stored.revision) {
        if (!this._all.has(role)) this._show(role, known);
      } else if (this._all.has(role)) continue;
      else if (isFilledObject(stored)) {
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

  private _show(role: AddressRole, address: SavedAddress): void {
    this._all = new Map(this._all).set(role, address);
  }
}
