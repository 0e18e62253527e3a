import type { StoreRates } from '../../domain/store-rates.ts';
import type { SecureStore } from '../../platform/platform.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { AdminCurrency, type AdminCurrencyResult } from './admin-currency.ts';
import type { AdminProductTitle } from './admin-product-title.ts';
import { AdminTitles } from './admin-titles.ts';
import type { CurrencyCode } from './currency-intent.ts';

/**
 * Editing of titles and exchange rates by administrators. Every failure is an `AuthFailure`. It has no state of its
 * own: two of them for one controller see the same.
 */
export class NativeManagement {
  private readonly _titles: AdminTitles;
  private readonly _currency: AdminCurrency;

  constructor(auth: AuthController, secureStore: SecureStore) {
    this._titles = new AdminTitles(auth);
    this._currency = new AdminCurrency(auth, secureStore);
  }

  readAdminTitle(productId: number): Promise<AdminProductTitle> {
    return this._titles.read(productId);
  }

  /** Writes a new title; `base` is the very value that was read or confirmed last. */
  editAdminTitle(base: AdminProductTitle, text: string): Promise<AdminProductTitle> {
    return this._titles.edit(base, text);
  }

  /** The rates to edit from; while an edit is open, those that it started from. */
  readAdminCurrency(): Promise<StoreRates> {
    return this._currency.read();
  }

  /** Sends a new rate; `base` is the very value that was read or confirmed last. */
  editAdminCurrency(
    code: CurrencyCode,
    amount: number,
    date: string,
    base: StoreRates,
  ): Promise<AdminCurrencyResult> {
    return this._currency.edit(code, amount, date, base);
  }

  /** Asks what became of the open edit; nothing is sent again. */
  checkAdminCurrency(): Promise<AdminCurrencyResult> {
    return this._currency.check();
  }

  /** An edit is open. Known once the rates were read or checked in this sign-in. */
  get adminCurrencyPending(): boolean {
    return this._currency.pending;
  }
}
