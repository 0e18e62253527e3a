import { buildSettings } from '../base/build-settings.ts';
import { objectMap } from '../base/json.ts';
import type { Uri } from '../base/uri.ts';

export type ApiPrefix = '/app-api' | '/api';

/** The prefix of the application's routes, which the bootstrap names. All clients share one. */
export class StoreApiRoutes {
  private _prefix: ApiPrefix = '/app-api';
  private _discoveryGeneration = 0;

  get prefix(): ApiPrefix {
    return this._prefix;
  }

  /** Numbers a reading of the shop's settings, so that an older one that ends later decides nothing. */
  beginDiscovery(): number {
    return ++this._discoveryGeneration;
  }

  discover(generation: number, origin: Uri, bootstrap: unknown): void {
    if (generation === this._discoveryGeneration) {
      this._prefix = StoreApiRoutes.discoveryPrefix(origin, bootstrap);
    }
  }

  static discoveryPrefix(origin: Uri, bootstrap: unknown): ApiPrefix {
    const { capabilities, api_base: base } = objectMap(bootstrap);
    const isShop =
      origin.scheme === 'https' &&
      origin.host === buildSettings.storeHost &&
      origin.port === 443 &&
      !origin.userInfo &&
      (origin.path === '' || origin.path === '/') &&
      origin.query === undefined &&
      origin.fragment === undefined;
    return isShop && objectMap(capabilities).unified_api === true && base === '/api/' ? '/api' : '/app-api';
  }

  /** True for the route of the catalog's listings. */
  static matches(path: string): boolean {
    return path === '/app-api/products' || path === '/api/products';
  }
}
