import type { Frame, Wire, WireListener } from './wire.ts';

/** The websocket's close code that tells a page: a newer one has taken its place. */
export const takenOver = 4001;

/** The wire of a browser window: one websocket. Works at both ends; what is sent before it opens waits. */
export class SocketWire implements Wire {
  private readonly _socket: WebSocket;
  private _waiting: Frame[] = [];

  constructor(socket: WebSocket) {
    this._socket = socket;
    socket.binaryType = 'arraybuffer';
    socket.addEventListener('error', () => undefined); // the close that follows says enough
    socket.addEventListener('open', () => {
      for (const frame of this._waiting) this.send(frame);
      this._waiting = [];
    });
  }

  listen(listener: WireListener): void {
    this._socket.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) => {
      listener.frame(typeof data === 'string' ? data : new Uint8Array(data));
    });
    this._socket.addEventListener('close', () => listener.closed());
  }

  send(frame: Frame): void {
    const { readyState } = this._socket;
    if (readyState === WebSocket.CONNECTING) this._waiting.push(frame);
    // A socket that closes takes nothing more; the listener is about to hear of it.
    else if (readyState === WebSocket.OPEN) this._socket.send(frame as string | Uint8Array<ArrayBuffer>);
  }

  close(): void {
    this._socket.close();
  }
}
