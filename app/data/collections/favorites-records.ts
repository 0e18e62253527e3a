import { StateError } from '../../base/errors.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import type { Preferences } from '../../platform/platform.ts';
import { ChangedTexts } from '../changed-texts.ts';
import { type FavoritesRecord, readFavoritesRecord, writeFavoritesRecord } from './favorites-record.ts';

const keys = 'favorites.account:';

/** The favourites of everybody who has signed in on this phone, each account's in a text of its own. */
export class FavoritesRecords {
  private readonly _preferences: Preferences;
  private readonly _writes = new SerialChain();
  private readonly _newest = new Map<number, FavoritesRecord>();
  private readonly _texts = new ChangedTexts(async (key, text) => {
    if (await this._preferences.setString(key, text)) return;
    throw new StateError('favorites_persistence_not_acknowledged');
  });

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
    return readFavoritesRecord(this._preferences.getString(keys + account));
  }

  /** Several changes in a row are one write, of the newest record. Ends when the phone holds that. */
  save(account: number, record: FavoritesRecord): Promise<void> {
    this._newest.set(account, record);
    return this._writes.run(() => {
      return this._texts.write(keys + account, writeFavoritesRecord(this._newest.get(account) ?? record));
    });
  }
}
