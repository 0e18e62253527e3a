import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';

export interface SocketRequest {
  readonly path: string;
  /** Everything the client offered. */
  readonly protocols: readonly string[];
  readonly headers: IncomingMessage['headers'];
}

/** Takes a connection, or names the status that refuses it. */
type Door = (request: SocketRequest) => ((socket: WebSocket) => void) | number;

/** Websockets by path and subprotocol; several features share one path. */
export class SocketGate {
  private readonly _doors = new Map<string, Door>();
  private readonly _server = new WebSocketServer({
    noServer: true,
    maxPayload: 4 * 1_048_576,
    perMessageDeflate: { threshold: 1024, serverNoContextTakeover: true, clientNoContextTakeover: true },
    handleProtocols: (offered) => [...offered][0] ?? false,
  });

  /** The door of a path for one subprotocol, or (with an empty one) for clients that offer none. */
  open(path: string, protocol: string, door: Door): void {
    this._doors.set(`${path} ${protocol}`, door);
  }

  upgrade(message: IncomingMessage, stream: Duplex, head: Buffer, path: string): void {
    const protocols = (message.headers['sec-websocket-protocol'] ?? '')
      .split(',')
      .flatMap((name) => name.trim() || []);
    const door = this._doors.get(`${path} ${protocols[0] ?? ''}`);
    const welcome = door ? door({ path, protocols, headers: message.headers }) : 404;
    if (typeof welcome === 'number') {
      stream.end(`HTTP/1.1 ${welcome} Refused\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`);
      return;
    }
    this._server.handleUpgrade(message, stream, head, (socket) => {
      socket.on('error', () => socket.terminate()); // a frame too large or malformed ends the connection
      welcome(socket);
    });
  }

  /** Breaks every open connection, as a lost network does. */
  breakAll(): void {
    for (const socket of this._server.clients) socket.terminate();
  }

  close(): void {
    this.breakAll();
    this._server.close();
  }
}
