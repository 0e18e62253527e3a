/*
 * Hands out tickets over HTTP and serves product listings over the websocket that a ticket opens.
 * The tickets map joins the two halves: the ticket route adds an entry, the handshake takes it
 * out, and the socket then lives until the ticket's end. A frame is either a ping or goes to read,
 * which checks it, has page build the listing as an HTTP answer and wraps that into a frame.
 * Switches bring failures about on demand.
 */
import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import { buildSettings } from '../../app/base/build-settings.ts';
import { isJsonObject, type JsonObject, objectMap, parseJson } from '../../app/base/json.ts';
import { listingPage } from '../catalog/catalog-pages.ts';
import { hexDigest } from '../catalog/photos.ts';
import { type Answer, jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import { asStranger, isStranger } from '../http/stranger.ts';
import { taggedJson } from '../http/tagged.ts';
import type { Shop } from '../shop.ts';

const protocol = 'zelvora.catalog.v1';
const path = '/wordpress-ws';
/**
 * In seconds, while the clock counts milliseconds. At 1,000,500 ms the ticket route reckons with
 * 1000, so the ticket ends at 1600.
 */
const ticketLife = 600;

/** Failures that a client words or handles each in its own way. */
const failures: Readonly<Record<string, string>> = {
  catalog_invalid_request: 'The next socket read is refused as malformed',
  catalog_unauthorized: 'The next socket read is refused: not signed in',
  catalog_forbidden: 'The next socket read is refused: not allowed',
  catalog_rate_limited: 'The next socket read is refused: too many',
  catalog_context_changed: 'The next socket read finds its ticket overtaken',
  catalog_context_expired: 'The next socket read finds its ticket expired',
  catalog_internal: 'The next socket read fails inside the shop',
};

/** Listings over a websocket that a short-lived ticket opens; the same answers as over HTTP. */
export function catalogSocket(shop: Shop): void {
  /** Tickets not used yet, each with the moment it ends. */
  const tickets = new Map<string, number>();
  // Kept apart from the failures because read turns each of those into an error frame, while this
  // one must send nothing.
  const silent = 'catalog_silent';
  shop.switches.declare({
    ...failures,
    [silent]: 'The next socket read gets no answer',
    catalog_not_eligible: 'Tickets are answered with "not eligible"',
    catalog_unsupported: 'Tickets are refused: the catalog context is not supported',
  });
  shop.offer(() => ({
    members: {
      catalog_transport: {
        enabled: true,
        schema: 1,
        protocol,
        command: 'catalog.read',
        operations: ['products'],
        ticket_endpoint: '/app-api/catalog/transport',
      },
    },
  }));

  shop.router.api('GET', '/catalog/transport', (request): Answer => {
    const fresh = { 'cache-control': 'no-store' };
    if (shop.switches.take('catalog_unsupported'))
      return jsonAnswer({ error: 'catalog_context_unsupported' }, 503, fresh);
    if (shop.switches.take('catalog_not_eligible')) return jsonAnswer({ eligible: false }, 200, fresh);
    const now = Math.floor(shop.clock.now() / 1000);
    // Tickets that nobody used are cleared here, or the map would keep them for good. A Map may be
    // deleted from while it is iterated.
    for (const [ticket, end] of tickets) if (end <= now) tickets.delete(ticket);
    // 32 bytes give 43 characters of base64url, whose letters, digits, dashes and underscores are
    // all allowed in a subprotocol name.
    const ticket = randomBytes(32).toString('base64url');
    tickets.set(ticket, now + ticketLife);
    // The catalog is public: a token that no longer works reads it as well as a good one.
    const actor = request.header('authorization') ? 'shopper' : 'guest';
    // The context revision is a digest over the actor and the authorization header, so it changes
    // when the client's token does.
    return jsonAnswer(
      {
        eligible: true,
        schema: 1,
        protocol,
        operations: ['products'],
        actor_kind: actor,
        context_revision: hexDigest('catalog context', actor, request.header('authorization')).slice(0, 32),
        ticket,
        url: `wss://${buildSettings.storeHost}${path}`,
        expires_at: now + ticketLife,
      },
      200,
      fresh,
    );
  });

  shop.sockets.open(path, protocol, ({ protocols }) => {
    // The client offers the protocol's name first and the prefixed ticket second. If the second is
    // missing, no ticket is found and the answer is 401.
    const ticket = protocols[1]?.replace(/^zelvora\.catalog\.ticket\./, '') ?? '';
    const end = tickets.get(ticket);
    // Removed before the end is checked, so a ticket opens one socket at most, and a late one is
    // cleared as well.
    tickets.delete(ticket);
    if (end === undefined || end * 1000 <= shop.clock.now()) return 401;
    return (socket) => serve(socket, end * 1000);
  });

  const serve = (socket: WebSocket, end: number) => {
    const send = (frame: JsonObject) => socket.send(JSON.stringify(frame));
    send({
      event: 'connected',
      data: { principal: 'catalog_reader', catalog_schema: 1, operations: ['products'] },
    });
    // The socket does not outlive its ticket: opened 200 seconds after the ticket was issued, it
    // has about 400 left. Code 1000 is the normal closure.
    const expiry = shop.clock.after(end - shop.clock.now(), () => socket.close(1000));
    // Without this the timer would stay behind after a client that leaves early.
    socket.on('close', () => expiry.cancel());
    socket.on('message', (bytes, binary) => {
      const frame = binary ? undefined : parseJson(String(bytes));
      // The id is what ties an answer to its question, so a frame without one is dropped in
      // silence, as are binary frames.
      if (!isJsonObject(frame) || typeof frame.id !== 'string') return;
      // Pings come before the silent switch, so a heartbeat is still answered and does not use the
      // switch up.
      if (frame.command === 'ping') send({ event: 'pong', id: frame.id });
      else if (!shop.switches.take(silent)) send({ id: frame.id, ...read(frame) });
    });
  };

  const read = (frame: JsonObject): JsonObject => {
    // The search stops at the first switch that is set, so one read uses up one failure; with
    // several set, the order of the list decides.
    const failure = Object.keys(failures).find((code) => shop.switches.take(code));
    if (failure) return { success: false, error: { code: failure } };
    const data = objectMap(frame.data);
    const query = objectMap(data.query);
    // Query values must be text: the cast below relies on it.
    if (
      frame.command !== 'catalog.read' ||
      data.operation !== 'products' ||
      !Object.values(query).every(isText)
    )
      return { success: false, error: { code: 'catalog_invalid_request' } };
    const answer = page(new URLSearchParams(query as Record<string, string>), data.etag);
    // Success means that the read was carried out. A 304 or a refused query still shows in the
    // inner status.
    return {
      success: true,
      data: {
        status: answer.status,
        body: Buffer.from(answer.body).toString(),
        headers: { ...answer.headers },
      },
    };
  };

  const page = (query: URLSearchParams, etag: unknown): Answer => {
    try {
      const answer = taggedJson(isText(etag) ? etag : '', listingPage(shop, query));
      return isStranger ? asStranger('/api/products', answer) : answer;
    } catch (error) {
      // A refusal becomes an ordinary answer with its own status; any other error is passed on.
      if (error instanceof BadRequest) return error.answer;
      throw error;
    }
  };
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}
