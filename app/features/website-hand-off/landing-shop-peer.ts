import { buildSettings } from '../../base/build-settings.ts';
import { ConnectionError } from '../../base/errors.ts';
import type { HostSocket, Sockets } from '../../platform/platform.ts';

const longestAnswer = 512;

/** The shop's end of a hand-over, for one attempt. */
export interface LandingShopPeer {
  connect(): Promise<void>;
  /** Sends one text and gives the first message that comes back. */
  exchange(text: string): Promise<string | Uint8Array>;
  close(): void;
  /** Breaks off whatever is going on; may be called at any time, and more than once. */
  abort(): void;
}

/** Opens the client for the shop's side of a hand-over, which speaks over a websocket. */
export function openLandingShopPeer(sockets: Sockets): LandingShopPeer {
  return new SocketPeer(sockets);
}

class SocketPeer implements LandingShopPeer {
  private readonly _sockets: Sockets;
  private readonly _opening = new AbortController();
  private _socket: HostSocket | undefined;
  private _closed = false;

  constructor(sockets: Sockets) {
    this._sockets = sockets;
  }

  async connect(): Promise<void> {
    const url = `wss://${buildSettings.storeHost}/app/connect`;
    const { signal } = this._opening;
    const socket = await this._sockets.connect({ url, mostBytes: longestAnswer, signal });
    this._socket = socket;
    if (signal.aborted) socket.abort();
  }

  async exchange(text: string): Promise<string | Uint8Array> {
    const socket = this._socket;
    socket?.send(text);
    const answer = await socket?.messages[Symbol.asyncIterator]().next();
    if (!answer || answer.done) throw new ConnectionError('The shop said nothing');
    return answer.value;
  }

  close(): void {
    this._closed = true;
    this._socket?.close(1000);
  }

  abort(): void {
    this._opening.abort();
    // A farewell that is on its way is not cut off.
    if (!this._closed) this._socket?.abort();
  }
}
