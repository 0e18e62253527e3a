import { StateError } from '../../base/errors.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import type { Preferences } from '../../platform/platform.ts';
import { AmendedText } from '../amended-text.ts';
import {
  type FavoritesRecord,
  favoritesJson,
  favoritesSince,
  readFavoritesRecord,
} from './favorites-record.ts';

const keys = 'favorites.account:';
/** Beside each of those lies what has changed since. */
const changesKeys = 'favorites.changes:';

/** The favourites of everybody who has signed in on this phone, each account's in texts of its own. */
export class FavoritesRecords {
  private readonly _preferences: Preferences;
  private readonly _writes = new SerialChain();
  private readonly _newest = new Map<number, FavoritesRecord>();
  private readonly _texts = new Map<number, AmendedText<FavoritesRecord>>();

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
    const text = (key: string) => this._preferences.getString(key + account);
    return readFavoritesRecord(...AmendedText.read(text(keys), text(changesKeys)));
  }

  /** Several changes in a row are one write, of the newest record. Ends when the phone holds that. */
  save(account: number, record: FavoritesRecord): Promise<void> {
    this._newest.set(account, record);
    return this._writes.run(() => this._textOf(account).write(this._newest.get(account) ?? record));
  }

  private _textOf(account: number): AmendedText<FavoritesRecord> {
    const write = async (key: string, text: string) => {
      if (await this._preferences.setString(key + account, text)) return;
      throw new StateError('favorites_persistence_not_acknowledged');
    };
    const text =
      this._texts.get(account) ??
      new AmendedText({
        whole: favoritesJson,
        changes: favoritesSince,
        writeWhole: (text) => write(keys, text),
        writeChanges: (text) => write(changesKeys, text),
      });
    this._texts.set(account, text);
    return text;
  }
}
