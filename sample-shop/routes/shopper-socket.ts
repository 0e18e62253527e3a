/*
 * Serves one websocket path to signed-in and anonymous clients. The opening request yields either
 * a 401 or a function that takes the socket over, replays missed events, passes on new ones and
 * answers pings and viewer subscriptions. The token is kept as long as the socket, because it is
 * looked up again for each event of the account.
 */
import type { WebSocket } from 'ws';
import { buildSettings } from '../../app/base/build-settings.ts';
import {
  isInteger,
  isJsonObject,
  type JsonObject,
  objectMap,
  parseInteger,
  parseJson,
} from '../../app/base/json.ts';
import { bearerToken } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import type { ShopEvent } from '../state/shop-events.ts';

const path = '/wordpress-ws';

/** Live events over a websocket: the catalog's for everybody, an account's for its own devices. */
export function shopperSocket(shop: Shop): void {
  const { accounts, events, viewers } = shop;
  shop.offer(() => ({
    capabilities: { websocket: true },
    endpoints: { websocket: `wss://${buildSettings.storeHost}${path}` },
  }));

  shop.sockets.open(path, 'zelvora.shopper', ({ headers }) => {
    const token = bearerToken(headers.authorization ?? '');
    // No header means an anonymous listener, but a header with an unknown token is refused and not
    // treated as anonymous.
    if (headers.authorization !== undefined && !accounts.findToken(token)) return 401;
    const cursor = parseInteger(String(headers['last-event-id'] ?? '')) ?? 0;
    return (socket) => serve(socket, token, cursor);
  });

  const serve = (socket: WebSocket, token: string, cursor: number) => {
    const send = (frame: JsonObject) => socket.send(JSON.stringify(frame));
    const account = accounts.findToken(token)?.accountId;
    const tell = (event: ShopEvent) => {
      // For an anonymous socket the account is undefined, so it gets only events that belong to no
      // account.
      if (event.account !== undefined && event.account !== account) return;
      // A device that was signed out meanwhile hears nothing more of the account.
      if (event.account !== undefined && !accounts.findToken(token)) socket.close(1008);
      else send({ id: event.id, event: event.kind, event_id: event.eventId, data: event.data });
    };
    // Zero means that no product is watched.
    let watched = 0;
    const countViewers = () =>
      send({ event: 'product.viewer_presence.changed', data: viewers.counts(watched) });

    // Undefined here means that the gap cannot be filled: the client is told to reset its cursor
    // and nothing is replayed.
    const missed = events.after(cursor);
    send({
      event: 'connected',
      data: { cursor: events.cursor, cursor_reset_required: missed === undefined },
    });
    for (const event of missed ?? []) tell(event);
    // Nothing is awaited between reading the missed events and listening, so no event falls in
    // between.
    const endings = [
      events.listen(tell),
      viewers.listen((product) => {
        if (product === watched) countViewers();
      }),
    ];
    // Without this the listeners would outlive the socket and go on sending to it.
    socket.on('close', () => {
      for (const end of endings) end();
    });
    socket.on('message', (bytes, binary) => {
      const frame = binary ? undefined : parseJson(String(bytes));
      if (!isJsonObject(frame)) return;
      if (frame.command === 'ping') send({ event: 'pong', id: frame.id ?? null });
      if (frame.command !== 'viewer.presence.subscribe') return;
      const { product_id: product } = objectMap(frame.data);
      // A new subscription replaces the last one, and an invalid product ends it.
      watched = isInteger(product) && product > 0 ? product : 0;
      if (watched > 0) countViewers();
    });
  };
}
