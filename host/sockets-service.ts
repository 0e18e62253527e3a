import { WebSocket } from 'ws';
import { ConnectionError } from '../app/base/errors.ts';
import type { HostCalls, SocketId, SocketOpening } from '../app/platform/contract.ts';
import { type Network, readTarget } from './network.ts';

type Message = string | Uint8Array;

/** A page that takes its messages slowly slows the server down from here on. */
const waitingLimit = 256;

/** Short messages go as they are, and no memory is kept from one message to the next. */
const compression = { threshold: 1024, clientNoContextTakeover: true, serverNoContextTakeover: true };

/** The page's websockets, whoever opened them; all of them end with the page. */
export class SocketsService {
  private readonly _network: Network;
  private readonly _sockets = new Map<SocketId, PageSocket>();

  constructor(network: Network) {
    this._network = network;
  }

  readonly calls: HostCalls['sockets'] = {
    open: async (opening) => {
      const socket = dial(this._network, opening);
      const opened = new Promise<string>((resolve, reject) => {
        socket.on('open', () => resolve(socket.protocol));
        socket.on('error', (error) => reject(new ConnectionError(error.message, { url: opening.url })));
      });
      this.take(opening.socket, socket, opening);
      try {
        return await opened;
      } catch (error) {
        this._sockets.delete(opening.socket);
        throw error;
      }
    },
    receive: async (id) => {
      const socket = this._sockets.get(id);
      if (!socket) throw new ConnectionError('This connection has ended');
      try {
        const news = await socket.receive();
        if (news.closed !== null) this._sockets.delete(id);
        return news;
      } catch (error) {
        this._sockets.delete(id);
        throw error;
      }
    },
    send: async ({ socket, message }) => this._sockets.get(socket)?.send(message),
    close: async ({ socket, code, reason }) => this._sockets.get(socket)?.close(code, reason),
    abort: async (id) => this._sockets.get(id)?.abort(),
  };

  /** Lends the page a websocket, under a number of the page's. */
  take(id: SocketId, socket: WebSocket, options: { url?: string; pingIntervalMs: number | null }): void {
    this._sockets.set(id, new PageSocket(socket, options));
  }

  close(): void {
    for (const socket of this._sockets.values()) socket.abort();
    this._sockets.clear();
  }
}

function dial(network: Network, { url, protocols, headers, mostBytes, packed }: SocketOpening): WebSocket {
  // Another application on the same phone is spoken to without TLS and past every proxy.
  const plain = /^ws:\/\/127\.0\.0\.1:/.test(url);
  const { authority, host, port, path } = readTarget(url, plain ? 'ws' : 'wss');
  const options = {
    headers: { Host: authority, ...Object.fromEntries(headers) },
    perMessageDeflate: packed && compression,
    followRedirects: false,
    maxPayload: mostBytes,
    createConnection: (_: unknown, created: (error: Error | null, socket?: unknown) => void) => {
      network.connect({ host, port, plain }).then(
        (socket) => created(null, socket),
        (error) => created(error),
      );
    },
  };
  // TLS, where there is any, is the network's own affair.
  return new WebSocket(`ws://${authority}${path}`, [...protocols], options as object);
}

class PageSocket {
  private readonly _socket: WebSocket;
  private readonly _url: string | undefined;
  private _messages: Message[] = [];
  private _closed: number | undefined;
  private _wake: () => void = () => undefined;
  private _pings: ReturnType<typeof setInterval> | undefined;

  constructor(socket: WebSocket, { url, pingIntervalMs }: { url?: string; pingIntervalMs: number | null }) {
    this._socket = socket;
    this._url = url;
    socket.on('error', () => undefined); // the close that follows says enough
    this._socket.on('message', (data: Buffer, binary) => {
      if (socket.readyState !== WebSocket.OPEN) return; // the page has closed it
      this._messages.push(binary ? new Uint8Array(data) : data.toString());
      if (this._messages.length >= waitingLimit) this._socket.pause();
      this._wake();
    });
    this._socket.on('close', (code) => {
      clearInterval(this._pings);
      this._closed = code;
      this._wake();
    });
    if (pingIntervalMs !== null) this._ping(pingIntervalMs);
  }

  async receive(): Promise<{ messages: readonly Message[]; closed: number | null }> {
    while (this._messages.length === 0 && this._closed === undefined) {
      const { promise, resolve } = Promise.withResolvers<void>();
      this._wake = resolve;
      await promise;
    }
    const messages = this._messages;
    this._messages = [];
    this._socket.resume();
    // 1006 stands for a connection that ended without a farewell.
    if (this._closed === 1006 && messages.length === 0) {
      throw new ConnectionError('The connection broke', this._url === undefined ? {} : { url: this._url });
    }
    return { messages, closed: this._closed === 1006 ? null : (this._closed ?? null) };
  }

  send(message: Message): void {
    if (this._socket.readyState === WebSocket.OPEN) this._socket.send(message);
  }

  close(code: number | null, reason: string): void {
    // The other side's farewell must be read, however much came before it.
    this._socket.resume();
    if (code === null) this._socket.close();
    else this._socket.close(code, reason);
  }

  abort(): void {
    this._socket.terminate();
  }

  /** A peer that leaves one ping unanswered until the next is due is gone. */
  private _ping(intervalMs: number): void {
    let answered = true;
    this._socket.on('pong', () => {
      answered = true;
    });
    this._pings = setInterval(() => {
      if (this._socket.readyState !== WebSocket.OPEN) return;
      if (!answered) this._socket.terminate();
      answered = false;
      this._socket.ping();
    }, intervalMs);
  }
}
