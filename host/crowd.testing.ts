import { connect, type Socket } from 'node:net';

const connections = 30;
const questions = 1600;

/**
 * A neighbour who keeps thirty connections to a port of this machine busy with questions and reads no answer. Whoever
 * is cut off comes back; all of it ends with the given time, or before.
 */
export class Crowd implements Disposable {
  /** How often somebody has come. */
  visits = 0;
  private readonly _port: number;
  private readonly _sockets = new Set<Socket>();
  private readonly _text: string;
  private readonly _end: NodeJS.Timeout;
  private _hasEnded = false;

  constructor(port: number, longestMs = 30_000) {
    this._port = port;
    this._text = `GET / HTTP/1.1\r\nHost: 127.0.0.1:${port}\r\n\r\n`.repeat(questions);
    this._end = setTimeout(() => this[Symbol.dispose](), longestMs);
    for (let count = 0; count < connections; count++) this._come();
  }

  [Symbol.dispose](): void {
    this._hasEnded = true;
    clearTimeout(this._end);
    for (const socket of this._sockets) socket.destroy();
  }

  private _come(): void {
    if (this._hasEnded) return;
    this.visits++;
    const socket = connect({ port: this._port, host: '127.0.0.1' }).pause();
    this._sockets.add(socket);
    const ask = (error?: Error | null): unknown => error ?? socket.write(this._text, ask);
    socket.on('connect', () => ask());
    socket.on('error', () => undefined); // cut off
    socket.on('close', () => {
      this._sockets.delete(socket);
      setTimeout(() => this._come(), 200);
    });
  }
}
