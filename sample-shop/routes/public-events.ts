/*
 * Holds a connection open and sends catalog events over it, plus the viewer counts of one product
 * if the client names it. The query is parsed first; the returned answer carries a function that
 * then takes over the response. That function announces readiness, replays missed events and
 * subscribes to new ones, until the connection closes.
 */
import type { ServerResponse } from 'node:http';
import { buildSettings } from '../../app/base/build-settings.ts';
import { type JsonObject, parseInteger } from '../../app/base/json.ts';
import type { Answer } from '../http/answer.ts';
import type { ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import type { ShopEvent } from '../state/shop-events.ts';

const path = '/app-api/public-events';
/** A sign of life, so that nobody on the way takes the connection for dead. */
const quietMs = 15_000;

/** Server-sent events about the catalog, for everybody. */
export function publicEventRoutes(shop: Shop): void {
  const { events, viewers, clock } = shop;
  shop.offer(() => ({
    capabilities: { sse: true },
    endpoints: { events: `https://${buildSettings.webAppHost}${path}` },
  }));

  const stream = (response: ServerResponse, cursor: number, watched: number) => {
    // Readiness and shop events carry an id, viewer counts do not, so counts leave the client's
    // last event id as it was.
    const send = (name: string, data: JsonObject, id?: number) =>
      response.write(`${id === undefined ? '' : `id: ${id}\n`}data: ${JSON.stringify({ name, data })}\n\n`);
    const tell = ({ id, kind, data, account }: ShopEvent) => {
      // Events meant for one account are left out, since this stream asks for no sign-in.
      if (account === undefined) send(kind, data, id);
    };
    const countViewers = (product: number) => {
      if (product === watched) send('product.viewer_presence.changed', viewers.counts(product));
    };
    const missed = events.after(cursor);
    // Another number than the client's own says that it has missed something.
    send('realtime.ready', {}, missed ? cursor : events.cursor);
    // Replay and subscription run without a pause between them, so no event can slip in unseen.
    for (const event of missed ?? []) tell(event);
    if (watched > 0) countViewers(watched);
    const endings = [events.listen(tell), viewers.listen(countViewers)];
    const heartbeat = clock.every(quietMs, () => response.write(':\n\n'));
    // Without this, the listeners and the heartbeat would go on writing to a closed response.
    response.on('close', () => {
      heartbeat.cancel();
      for (const end of endings) end();
    });
  };

  const open = ({ query }: ShopRequest): Answer => {
    // A missing or unreadable number becomes 0, which for the product means that none is watched.
    const number = (name: string) => parseInteger(query.get(name) ?? '') ?? 0;
    const [cursor, watched] = [number('last_event_id'), number('presence_product')];
    return {
      status: 200,
      headers: { 'content-type': 'text/event-stream', 'cache-control': 'no-store' },
      body: new Uint8Array(),
      stream: (response) => stream(response, cursor, watched),
    };
  };
  shop.router.add('GET', path, open, ['store', 'web-app']);
}
