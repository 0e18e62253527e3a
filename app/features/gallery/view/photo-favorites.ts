import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { sameItems } from '../../../base/same-items.ts';
import type { Preferences } from '../../../platform/platform.ts';

const key = 'gallery.localPhotoFavorites';

/** The photos that the shopper likes best, by their keys. Only this phone knows them. */
export class PhotoFavorites extends ChangeNotifier {
  private readonly _preferences: Pick<Preferences, 'getStringList' | 'setStringList'>;
  private _keys: readonly string[];

  constructor(preferences: Pick<Preferences, 'getStringList' | 'setStringList'>) {
    super();
    this._preferences = preferences;
    this._keys = preferences.getStringList(key) ?? [];
  }

  has(pictureKey: string): boolean {
    return this._keys.includes(pictureKey);
  }

  /** False when the change could not be stored and was taken back. `mayTakeBack` is asked before that. */
  async toggle(pictureKey: string, mayTakeBack: () => boolean): Promise<boolean> {
    const before = this._keys;
    const next = this._flip(pictureKey);
    const isStored = await this._preferences.setStringList(key, next).catch(() => false);
    if (isStored || !mayTakeBack() || !sameItems(this._keys, next)) return true;
    this._keys = before;
    this.notifyListeners();
    return false;
  }

  private _flip(pictureKey: string): readonly string[] {
    this._keys = this.has(pictureKey)
      ? this._keys.filter((other) => other !== pictureKey)
      : [...this._keys, pictureKey];
    this.notifyListeners();
    return this._keys;
  }
}
