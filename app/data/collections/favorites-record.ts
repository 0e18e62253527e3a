import { intValue, parseInteger } from '../../base/json.ts';
import { membersOf, readOrderedJson } from '../../base/ordered-json.ts';

/** What the device keeps of one account's favourites. */
export interface FavoritesRecord {
  readonly items: ReadonlySet<number>;
  /** Changes that the account has not confirmed, in the order in which they were made; true makes a favourite. */
  readonly changes: ReadonlyMap<number, boolean>;
  /** The account has taken in the favourites from before it existed. */
  readonly legacyConsent: boolean;
}

export const noFavorites: FavoritesRecord = { items: new Set(), changes: new Map(), legacyConsent: false };

/**
 * Reads a stored record; what can't be read of it is left out. Phones in use may hold a second text with what had changed
 * since the first one was written: it counts if both name the same edition.
 */
export function readFavoritesRecord(text = '', later = ''): FavoritesRecord {
  const [former, since] = [membersOf(readOrderedJson(text)), membersOf(readOrderedJson(later))];
  const isAmended = since.has('edition') && since.get('edition') === former.get('edition');
  const record = isAmended ? new Map([...former, ...since]) : former;
  const [items, removed, added] = ['items', 'removed', 'added'].map((name) =>
    readProductIds(record.get(name)),
  );
  const readable = new Map<number, boolean>();
  for (const [key, isOn] of membersOf(record.get('changes'))) {
    const id = parseInteger(key);
    if (id !== undefined && typeof isOn === 'boolean') readable.set(id, isOn);
  }
  const stayed = [...(items ?? [])].filter((id) => !removed?.has(id) && !added?.has(id));
  return {
    items: new Set([...stayed, ...(added ?? [])]),
    changes: readable,
    legacyConsent: record.get('legacy_consent') === true,
  };
}

/** The product ids in a list, in its order; nothing when it is no list. */
export function readProductIds(value: unknown): ReadonlySet<number> | undefined {
  if (!Array.isArray(value)) return undefined;
  return new Set(value.map((item) => intValue(item)).filter((id) => id > 0));
}
