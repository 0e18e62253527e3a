/*
 * Answers /bootstrap with the shop's bootstrap value, tagged against the if-none-match header,
 * unless client_support=1 sends the request to clientSupport; its own contribution is the API base
 * and one capability.
 */
import { taggedJson } from '../http/tagged.ts';
import type { Shop } from '../shop.ts';
import { clientSupport } from './client-support.ts';

/** The shop's description of itself: what every feature offers. */
export function bootstrapRoutes(shop: Shop): void {
  shop.offer(() => ({ capabilities: { unified_api: true }, members: { api_base: '/api/' } }));
  shop.router.api('GET', '/bootstrap', (request) => {
    if (request.query.get('client_support') === '1') return clientSupport(shop, request);
    return taggedJson(request.header('if-none-match'), shop.bootstrap);
  });
}
