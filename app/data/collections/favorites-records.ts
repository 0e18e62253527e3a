import { StateError } from '../../base/errors.ts';
import { writeOrderedJson } from '../../base/ordered-json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import type { Preferences } from '../../platform/platform.ts';
import { type FavoritesRecord, readFavoritesRecord } from './favorites-record.ts';

const keys = 'favorites.account:';

/** The favourites of everybody who has signed in on this phone, each account's in a text of its own. */
export class FavoritesRecords {
  private readonly _preferences: Preferences;
  private readonly _writes = new SerialChain();
  private readonly _newest = new Map<number, FavoritesRecord>();
  /** The texts that the phone holds for certain. */
  private readonly _stored = new Map<number, string | undefined>();

  constructor(preferences: Preferences) {
    this._preferences = preferences;
    // Until it is known who is signed in, a long list has come without holding up the page.
    for (const key of preferences.keys())
      if (key.startsWith(keys)) preferences.loadString(key).catch(() => undefined);
  }

  /** Whether the phone has ever heard which favourites the account has. */
  has(account: number): boolean {
    return this._preferences.has(keys + account);
  }

  read(account: number): FavoritesRecord {
    const text = this._preferences.getString(keys + account);
    if (!this._stored.has(account)) this._stored.set(account, text);
    return readFavoritesRecord(text, this._preferences.getString(`favorites.changes:${account}`));
  }

  /** Ends when the phone holds this record, or a newer one. Several changes in a row are one write; no change is none. */
  save(account: number, record: FavoritesRecord): Promise<void> {
    this._newest.set(account, record);
    return this._writes.run(async () => {
      const { items, changes, legacyConsent } = this._newest.get(account) ?? record;
      const text = writeOrderedJson({ items: [...items], changes, legacy_consent: legacyConsent });
      if (text === this._stored.get(account)) return;
      this._stored.set(account, undefined);
      if (!(await this._preferences.setString(keys + account, text)))
        throw new StateError('favorites_persistence_not_acknowledged');
      this._stored.set(account, text);
    });
  }
}
