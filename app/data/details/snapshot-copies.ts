import type { Preferences } from '../../platform/platform.ts';

const prefix = 'pdp.v1:';
const mostCopies = 32;
const renewalMs = 3_600_000;
/** All copies together, in characters. */
const mostCharacters = 5_242_880;

/** The key of a product page document in the catalog storage and in the preferences. */
export function snapshotCopyKey(key: string): string {
  return prefix + key;
}

/** Fallback copies of the newest product documents, in the preferences: readable when the database is not. */
export class SnapshotCopies {
  private readonly _preferences: Preferences;
  private _known: Map<string, { readonly at: number; readonly size: number }> | undefined;

  constructor(preferences: Preferences) {
    this._preferences = preferences;
  }

  /** One that is not old stays as it is: a shop that changes its prices often has each page written once, not twice. */
  async keep(key: string, text: string, at: number): Promise<void> {
    const copies = this._copies;
    const age = at - (copies.get(snapshotCopyKey(key))?.at ?? -Infinity);
    if (age >= 0 && age < renewalMs) return;
    copies.set(snapshotCopyKey(key), { at, size: text.length });
    await this._preferences.setString(snapshotCopyKey(key), text);
    const newestFirst = [...copies].sort(([, a], [, b]) => b.at - a.at);
    let total = newestFirst.reduce((sum, [, copy]) => sum + copy.size, 0);
    while (newestFirst.length > mostCopies || total > mostCharacters) {
      const oldest = newestFirst.pop();
      if (!oldest) break;
      total -= oldest[1].size;
      copies.delete(oldest[0]);
      await this._preferences.remove(oldest[0]);
    }
  }

  /** The copy is gone from the preferences. */
  forget(key: string): void {
    this._known?.delete(snapshotCopyKey(key));
  }

  /** Read from the texts once; from then on times and sizes are known. */
  private get _copies(): Map<string, { readonly at: number; readonly size: number }> {
    if (!this._known) {
      const keys = this._preferences.keys().filter((key) => key.startsWith(prefix));
      this._known = new Map(
        keys.map((key) => {
          const text = this._preferences.getString(key) ?? '';
          return [key, { at: Number(/"at":(\d+)\}$/.exec(text)?.[1] ?? 0), size: text.length }];
        }),
      );
    }
    return this._known;
  }
}
