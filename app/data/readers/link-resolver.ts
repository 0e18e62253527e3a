/*
 * Asks the shop what a product or category address leads to and stores the accepted answer in the
 * preferences under that address. A request that fails without being a refusal falls back to that
 * stored answer. Fresh and stored answers go through the same check against the link, so a copy
 * has to meet the rules again before it is given out.
 */
import {
  intValue,
  type JsonObject,
  type JsonValue,
  objectMap,
  parseObject,
  textForm,
} from '../../base/json.ts';
import { StoreLink } from '../../domain/store-link.ts';
import type { Preferences } from '../../platform/platform.ts';
import { isRefusal } from '../shop-failures.ts';
import type { StoreApiRoutes } from '../store-api-routes.ts';
import { StoreException } from '../store-exception.ts';
import { dropOldestPreferences } from './drop-oldest-preferences.ts';
import type { StoreReader } from './store-reader.ts';

const keyPrefix = 'public-link:';
const mostKept = 100;

/** Resolves a link to its product or category at the shop, with a cache for offline times. */
export class LinkResolver {
  private readonly _reader: StoreReader;
  private readonly _routes: StoreApiRoutes;
  private readonly _preferences: Preferences;

  constructor(reader: StoreReader, apiRoutes: StoreApiRoutes, preferences: Preferences) {
    this._reader = reader;
    this._routes = apiRoutes;
    this._preferences = preferences;
  }

  /** The shop's answer, with the "id" of what the link leads to. */
  async resolveLink(link: StoreLink): Promise<JsonObject> {
    if (link.kind !== 'product' && link.kind !== 'category') throw new StoreException(400);
    const address = link.uri.toString();
    const key = keyPrefix + address;
    try {
      const path = `${this._routes.prefix}/links/resolve`;
      const resolution = checked(await this._reader.get(path, [['url', address]]), link);
      await this._preferences.setString(key, JSON.stringify(resolution));
      // Comes after the awaited write, so the new key is counted too: with 101 keys the first one
      // goes.
      dropOldestPreferences(this._preferences, keyPrefix, mostKept);
      return resolution;
    } catch (error) {
      if (isRefusal(error)) {
        // Without this, a later attempt offline would bring back a link that the shop has turned
        // down.
        await this._preferences.remove(key);
        throw error;
      }
      const kept = parseObject(this._preferences.getString(key));
      // An empty object counts as no copy, and the caller then gets the failure of the request
      // itself.
      if (Object.keys(kept).length === 0) throw error;
      return checked(kept, link);
    }
  }
}

/**
 * Gives the answer as an object, or throws 404 when its type differs from the link's kind, its id
 * is not above 0 or its canonical address is another page.
 */
function checked(answer: JsonValue, link: StoreLink): JsonObject {
  const resolution = objectMap(answer);
  const valid =
    resolution.type === link.kind &&
    intValue(resolution.id) > 0 &&
    StoreLink.samePage(textForm(resolution.canonical_url), link.uri.toString());
  if (!valid) throw new StoreException(404);
  return resolution;
}
