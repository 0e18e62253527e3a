import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { WebSocket, WebSocketServer } from 'ws';
import { ConnectionError } from '../app/base/errors.ts';
import type { GuestId, HostCalls, PageCalls, ServerId, ServerOpening } from '../app/platform/contract.ts';
import type { SocketsService } from './sockets-service.ts';

/** Somebody who has asked for something and waits for the page's judgement. */
interface Guest {
  readonly request: IncomingMessage;
  readonly socket: Duplex;
  /** What came right behind the request. */
  readonly early: Buffer;
}

interface OpenServer {
  readonly server: Server;
  readonly sockets: Set<WebSocket>;
  /** The connections on which somebody has asked: once on each, since every answer is the last. */
  readonly asked: WeakSet<Duplex>;
}

const refusal = 'HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n';
/** For the other side to answer a farewell. */
const farewellMs = 5000;
const tooLong = 1009;
const policyViolation = 1008;

function refuse(socket: Duplex): void {
  socket.end(refusal);
  // What is still on its way is read: an answer can get lost when a connection ends before that.
  socket.resume();
  setTimeout(() => socket.destroy(), 1000).unref();
}

/** A message that is too long breaks the rules of whoever listens, like any other. */
class GuestSocket extends WebSocket {
  override close(code?: number, reason?: string | Buffer): void {
    super.close(code === tooLong ? policyViolation : code, reason);
  }
}

function upgrade(
  { request, socket, early, sockets }: Guest & OpenServer,
  mostBytes: number,
): WebSocket | undefined {
  const handshake = new WebSocketServer({
    noServer: true,
    clientTracking: false,
    perMessageDeflate: false,
    handleProtocols: () => false,
    maxPayload: mostBytes,
    closeTimeout: farewellMs,
    WebSocket: GuestSocket,
  } as ConstructorParameters<typeof WebSocketServer>[0]);
  handshake.on('wsClientError', (_, stream) => refuse(stream));
  let granted: WebSocket | undefined;
  handshake.handleUpgrade(request, socket, early, (webSocket) => {
    granted = webSocket;
    sockets.add(webSocket);
    webSocket.once('close', () => sockets.delete(webSocket));
  });
  return granted;
}

/**
 * The page's servers for other applications on this phone. They listen on 127.0.0.1 alone, and whoever comes gets
 * either what the page grants or the same bare refusal, whatever the reason.
 */
export class LoopbackService {
  private readonly _page: PageCalls['loopback'];
  private readonly _sockets: SocketsService;
  private readonly _servers = new Map<ServerId, OpenServer>();
  private readonly _guests = new Map<GuestId, Guest & OpenServer>();
  private _guestCount = 0;

  constructor(page: PageCalls['loopback'], sockets: SocketsService) {
    this._page = page;
    this._sockets = sockets;
  }

  readonly calls: HostCalls['loopback'] = {
    listen: (opening) => this._listen(opening),
    refuse: async (id) => this._refuse(id),
    upgrade: async ({ guest: id, socket, pingIntervalMs, mostBytes }) => {
      const guest = this._take(id);
      const granted = guest && upgrade(guest, mostBytes);
      if (!granted) throw new ConnectionError('Nobody is there for a websocket any more');
      this._sockets.take(socket, granted, { pingIntervalMs });
    },
    close: (id) => this._close(id),
  };

  close(): void {
    for (const id of this._servers.keys()) void this._close(id);
  }

  private async _listen({ server: id, backlog, idleTimeoutMs }: ServerOpening): Promise<number> {
    const limits = idleTimeoutMs !== null && {
      headersTimeout: idleTimeoutMs,
      keepAliveTimeout: idleTimeoutMs,
      connectionsCheckingInterval: Math.min(1000, idleTimeoutMs),
    };
    // Which host a request names is for the page to judge.
    const server = createServer({ ...limits, requireHostHeader: false });
    const open = { server, sockets: new Set<WebSocket>(), asked: new WeakSet<Duplex>() };
    server.maxHeadersCount = 0; // the page sees every header or none
    if (idleTimeoutMs !== null) server.setTimeout(idleTimeoutMs);
    const judge = (request: IncomingMessage, socket: Duplex, early: Buffer = Buffer.alloc(0)) =>
      this._judge(id, { ...open, request, socket, early });
    const answer = (request: IncomingMessage) => {
      request.resume();
      judge(request, request.socket);
    };
    for (const event of ['request', 'checkContinue', 'checkExpectation']) server.on(event, answer);
    for (const event of ['upgrade', 'connect']) server.on(event, judge);
    server.on('clientError', (error: NodeJS.ErrnoException, socket) => {
      // Silence is met with silence; whatever else can't be read is refused like the rest.
      if (error.code === 'ERR_HTTP_REQUEST_TIMEOUT' || !socket.writable) socket.destroy();
      else refuse(socket);
    });
    this._servers.set(id, open);
    await new Promise<void>((resolve, reject) => {
      server.on('error', reject);
      server.listen({ host: '127.0.0.1', port: 0, ...(backlog !== null && { backlog }) }, resolve);
    });
    if (!this._servers.has(id)) {
      server.close();
      throw new ConnectionError('Closed before it was open');
    }
    return (server.address() as AddressInfo).port;
  }

  private _judge(server: ServerId, guest: Guest & OpenServer): void {
    const { request, socket, asked } = guest;
    // Whoever asks again without waiting could ask so often that the page does nothing but judge.
    if (asked.has(socket)) {
      socket.destroy();
      return;
    }
    asked.add(socket);
    const id = ++this._guestCount;
    this._guests.set(id, guest);
    socket.on('error', () => undefined); // it is about to close, which says enough
    socket.once('close', () => this._guests.delete(id));
    const headerList: (readonly [string, string])[] = [];
    const { rawHeaders } = request;
    for (let at = 0; at < rawHeaders.length; at += 2) {
      headerList.push([rawHeaders[at] ?? '', rawHeaders[at + 1] ?? '']);
    }
    this._page
      .request({
        server,
        guest: id,
        remoteAddress: (socket as Socket).remoteAddress ?? '',
        method: request.method ?? '',
        target: request.url ?? '',
        headerList,
      })
      .catch(() => this._refuse(id));
  }

  private _refuse(id: GuestId): void {
    const guest = this._take(id);
    if (guest) refuse(guest.socket);
  }

  private _take(id: GuestId): (Guest & OpenServer) | undefined {
    const guest = this._guests.get(id);
    this._guests.delete(id);
    return guest;
  }

  /** Whoever was told farewell may answer it; everybody else is cut off. */
  private async _close(id: ServerId): Promise<void> {
    const open = this._servers.get(id);
    if (!open) return;
    this._servers.delete(id);
    const { server, sockets } = open;
    for (const guest of this._guests.values()) if (guest.server === server) guest.socket.destroy();
    const closed = [...sockets].map((socket) => new Promise((resolve) => socket.once('close', resolve)));
    for (const socket of sockets) if (socket.readyState !== WebSocket.CLOSING) socket.terminate();
    closed.push(new Promise((resolve) => server.close(resolve)));
    server.closeAllConnections();
    await Promise.all(closed);
  }
}
