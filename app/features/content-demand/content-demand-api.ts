import type { BoundedHttp } from '../../data/bounded-http.ts';
import type { StoreApiRoutes } from '../../data/store-api-routes.ts';

/** The shop's routes for missing content. Nothing is sent: @notAvailable */
export class ContentDemandApi {
  readonly routes: StoreApiRoutes;

  constructor(routes: StoreApiRoutes, _origin: string, _http: BoundedHttp) {
    this.routes = routes;
  }
}
