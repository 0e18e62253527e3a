/*
 * Takes heartbeats from product pages and answers each accepted one with the product's counts, the
 * time a viewer lasts and the seconds between beats. The sender's report is stored before the
 * counts are read.
 */
import { jsonAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';
import { viewerClients, viewerLifeSeconds } from '../state/viewers.ts';

const heartbeatSeconds = 20;

/** Presence on product pages, by heartbeats: how many look at a product right now. */
export function viewerPresenceRoutes(shop: Shop): void {
  shop.offer(() => ({ capabilities: { viewer_presence: true } }));
  shop.viewers.setGuests(shop.catalog.examples.downloads, 3);
  shop.router.api('POST', '/products/:id/viewer-presence', async (request) => {
    const id = request.id();
    if (!shop.catalog.product(id) && !shop.catalog.models.has(id)) return refusal(404, 'product_not_found');
    const { client, tab_id: tab, active } = await request.json(4096);
    if (typeof client !== 'string' || !viewerClients.includes(client)) return refusal(400, 'invalid_client');
    // The tab name is 1 to 128 printable ASCII characters without spaces: `tab-1` passes, `tab 1`
    // gets 400.
    if (typeof tab !== 'string' || !/^[\x21-\x7e]{1,128}$/.test(tab) || typeof active !== 'boolean')
      return refusal(400, 'invalid_presence');
    shop.viewers.report(id, client, tab, active);
    return jsonAnswer(
      { ...shop.viewers.counts(id), ttl_seconds: viewerLifeSeconds, heartbeat_seconds: heartbeatSeconds },
      200,
      { 'cache-control': 'no-store' },
    );
  });
}
