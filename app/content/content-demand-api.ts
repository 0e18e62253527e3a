import type { BoundedHttp } from '../data/bounded-http.ts';
import type { StoreApiRoutes } from '../data/store-api-routes.ts';

/** The shop's routes for missing content. Not available in this version. */
export class ContentDemandApi {
  constructor(_routes: StoreApiRoutes, _origin: string, _http: BoundedHttp) {}
}
