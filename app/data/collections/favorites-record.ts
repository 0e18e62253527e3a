import { intValue, parseInteger } from '../../base/json.ts';
import { type OrderedJson, readOrderedJson, writeOrderedJson } from '../../base/ordered-json.ts';

/** What the device keeps of one account's favourites. */
export interface FavoritesRecord {
  readonly items: ReadonlySet<number>;
  /** Changes that the account has not confirmed, in the order in which they were made; true makes a favourite. */
  readonly changes: ReadonlyMap<number, boolean>;
  /** The account has taken in the favourites from before it existed. */
  readonly legacyConsent: boolean;
}

export const noFavorites: FavoritesRecord = { items: new Set(), changes: new Map(), legacyConsent: false };

export function writeFavoritesRecord({ items, changes, legacyConsent }: FavoritesRecord): string {
  return writeOrderedJson({ items: [...items], changes, legacy_consent: legacyConsent });
}

/** Reads a stored record; what can't be read of it is left out. */
export function readFavoritesRecord(text: string | undefined): FavoritesRecord {
  const record = readOrderedJson(text ?? '');
  const members: ReadonlyMap<string, OrderedJson> = record instanceof Map ? record : new Map();
  const changes = members.get('changes');
  const readable = new Map<number, boolean>();
  for (const [key, isOn] of changes instanceof Map ? changes : []) {
    const id = parseInteger(key);
    if (id !== undefined && typeof isOn === 'boolean') readable.set(id, isOn);
  }
  return {
    items: readProductIds(members.get('items')) ?? new Set(),
    changes: readable,
    legacyConsent: members.get('legacy_consent') === true,
  };
}

/** The product ids in a list, in its order; nothing when it is no list. */
export function readProductIds(value: unknown): Set<number> | undefined {
  if (!Array.isArray(value)) return undefined;
  return new Set(value.map((item) => intValue(item)).filter((id) => id > 0));
}
