import { intValue, parseInteger } from '../../base/json.ts';
import type { OrderedJson } from '../../base/ordered-json.ts';
import type { Amendment } from '../amended-text.ts';

type Members = ReadonlyMap<string, OrderedJson>;

/** What the device keeps of one account's favourites. */
export interface FavoritesRecord {
  readonly items: ReadonlySet<number>;
  /** Changes that the account has not confirmed, in the order in which they were made; true makes a favourite. */
  readonly changes: ReadonlyMap<number, boolean>;
  /** The account has taken in the favourites from before it existed. */
  readonly legacyConsent: boolean;
}

export const noFavorites: FavoritesRecord = { items: new Set(), changes: new Map(), legacyConsent: false };

/** The stored form. */
export function favoritesJson({ items, changes, legacyConsent }: FavoritesRecord) {
  return { items: [...items], changes, legacy_consent: legacyConsent };
}

/** The stored form without the favourites that have stayed. */
export function favoritesSince(before: FavoritesRecord, record: FavoritesRecord): Amendment {
  const places = new Map([...before.items].map((id, place) => [id, place]));
  const items = [...record.items];
  const removed = [...before.items].filter((id) => !record.items.has(id));
  let last = -1;
  const isInPlace = (id: number) => {
    const place = places.get(id) ?? -1;
    const follows = place > last;
    last = place;
    return follows;
  };
  const firstAdded = items.findIndex((id) => !isInPlace(id));
  const added = firstAdded < 0 ? [] : items.slice(firstAdded);
  const json = { ...favoritesJson(record), items: undefined, removed, added };
  return { json, changed: removed.length + added.length, entries: items.length };
}

/** Reads a stored record, and what has changed since; what can't be read of it is left out. */
export function readFavoritesRecord(record: Members, since: Members = new Map()): FavoritesRecord {
  const ids = (members: Members, name: string) => readProductIds(members.get(name)) ?? new Set<number>();
  const newest = new Map([...record, ...since]);
  const changes = newest.get('changes');
  const readable = new Map<number, boolean>();
  for (const [key, isOn] of changes instanceof Map ? changes : []) {
    const id = parseInteger(key);
    if (id !== undefined && typeof isOn === 'boolean') readable.set(id, isOn);
  }
  return {
    items: withChanges(ids(record, 'items'), ids(since, 'removed'), ids(since, 'added')),
    changes: readable,
    legacyConsent: newest.get('legacy_consent') === true,
  };
}

/** The product ids in a list, in its order; nothing when it is no list. */
export function readProductIds(value: unknown): Set<number> | undefined {
  if (!Array.isArray(value)) return undefined;
  return new Set(value.map((item) => intValue(item)).filter((id) => id > 0));
}

/** Whatever has been added stands behind the others, also when it was there before. */
function withChanges(
  items: Iterable<number>,
  removed: Iterable<number>,
  added: Iterable<number>,
): Set<number> {
  const gone = new Set([...removed, ...added]);
  return new Set([...[...items].filter((id) => !gone.has(id)), ...added]);
}
