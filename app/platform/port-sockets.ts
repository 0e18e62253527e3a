/*
 * Opens sockets that the host holds and gives the page an object for each. Both sides know a
 * socket by a number drawn here, either in `connect` or through `nextId` for one that is later
 * claimed with `take`. Sending, closing and aborting do not wait for the host. Messages are
 * fetched by asking it again and again until it reports a close code.
 */
import { deferred } from '../base/deferred.ts';
import { ConnectionError } from '../base/errors.ts';
import type { HostCalls, SocketId } from './contract.ts';
import type { HostSocket, SocketRequest, Sockets } from './platform.ts';
import { ignoreLostHost } from './port-channels.ts';

export class PortSockets implements Sockets {
  private readonly _host: HostCalls['sockets'];
  private _sockets = 0;

  constructor(host: HostCalls['sockets']) {
    this._host = host;
  }

  /** A number for a socket that comes about in another way; see `take`. */
  nextId(): SocketId {
    return ++this._sockets;
  }

  /** Gives a socket that the host now holds under this number. */
  take(socket: SocketId, protocol = ''): HostSocket {
    return new PortSocket(this._host, socket, protocol);
  }

  async connect(request: SocketRequest): Promise<HostSocket> {
    const { url, signal } = request;
    const socket = this.nextId();
    // Never resolves; it exists only so that an abort can win the race below.
    const aborted = deferred<never>();
    const abort = () => {
      ignoreLostHost(this._host.abort(socket));
      aborted.reject(new ConnectionError('Ended by the application', { url, aborted: true }));
    };
    // An aborted signal fires no further event, so without this check the socket would be opened
    // all the same.
    if (signal?.aborted) throw new ConnectionError('Ended by the application', { url, aborted: true });
    signal?.addEventListener('abort', abort);
    try {
      const opening = this._host.open({
        socket,
        url,
        protocols: request.protocols ?? [],
        headers: Object.entries(request.headers ?? {}),
        pingIntervalMs: request.pingIntervalMs ?? null,
        mostBytes: request.mostBytes,
        packed: request.packed ?? false,
      });
      // An abort ends the wait at once, whatever the host does with the opening. The host's answer
      // is the protocol that the socket carries.
      return this.take(socket, await Promise.race([opening, aborted.promise]));
    } finally {
      // Once connected, the signal no longer touches the socket; `close` and `abort` end it.
      signal?.removeEventListener('abort', abort);
    }
  }
}

class PortSocket implements HostSocket {
  readonly protocol: string;
  readonly messages: AsyncIterable<string | Uint8Array>;
  closeCode: number | undefined;
  private readonly _host: HostCalls['sockets'];
  private readonly _id: SocketId;

  constructor(host: HostCalls['sockets'], id: SocketId, protocol: string) {
    this._host = host;
    this._id = id;
    this.protocol = protocol;
    // One generator for the socket's whole life: the messages can be iterated once, and the host
    // is not asked for any before that begins.
    this.messages = this._receive();
  }

  send(message: string | Uint8Array): void {
    ignoreLostHost(this._host.send({ socket: this._id, message }));
  }

  close(code?: number, reason = ''): void {
    ignoreLostHost(this._host.close({ socket: this._id, code: code ?? null, reason }));
  }

  abort(): void {
    ignoreLostHost(this._host.abort(this._id));
  }

  private async *_receive(): AsyncGenerator<string | Uint8Array> {
    while (this.closeCode === undefined) {
      // The next batch is asked for only when the caller has taken the last one, so a slow reader
      // is not flooded.
      const { messages, closed } = await this._host.receive(this._id);
      yield* messages;
      // Set after the batch, so messages that come together with the close are still delivered.
      // Without iterating, `closeCode` stays undefined.
      if (closed !== null) this.closeCode = closed;
    }
  }
}
