/*
 * Pairs replies with waiting reads by id over one websocket and watches that it stays alive.
 * Listening starts in the constructor; a valid greeting settles `greeted` and starts the
 * heartbeat, and a reply frame settles the read waiting under its id. A send that throws, an ended
 * stream, a message that yields no frame, an invalid greeting and an unanswered ping all end in
 * `_lose`, which closes first and then tells the owner.
 */
import type { Clock, Timer } from '../../base/clock.ts';
import { unreachable } from '../../base/unreachable.ts';
import type { HostSocket } from '../../platform/platform.ts';
import { type CatalogRead, type CatalogReply, parseFrame, pingFrame, readFrame } from './catalog-frames.ts';

const heartbeatMs = 25_000;

/** One open catalog websocket. When it breaks it closes, ends every pending read with nothing, and reports that once. */
export class CatalogSocket {
  /** True once the server has greeted as a catalog reader; false when the connection ended first. */
  readonly greeted: Promise<boolean>;
  private readonly _socket: HostSocket;
  private readonly _clock: Clock;
  private readonly _onLost: () => void;
  private readonly _pendingReads = new Map<string, (reply: CatalogReply | undefined) => void>();
  private _greet: (valid: boolean) => void = () => {};
  private _heartbeatTimer: Timer | undefined;
  private _awaitingPong = false;
  private _connected = false;
  private _closed = false;

  constructor(socket: HostSocket, clock: Clock, onLost: () => void) {
    this._socket = socket;
    this._clock = clock;
    this._onLost = onLost;
    this.greeted = new Promise((resolve) => {
      this._greet = resolve;
    });
    void this._listen();
  }

  get connected(): boolean {
    return this._connected && !this._closed;
  }

  get pendingReads(): number {
    return this._pendingReads.size;
  }

  /** The server's reply, or nothing when the connection ended without one. */
  read(id: string, read: CatalogRead): Promise<CatalogReply | undefined> {
    return new Promise((resolve) => {
      // Registered before sending: if the send throws, closing finds this read in the map and ends
      // it.
      this._pendingReads.set(id, resolve);
      this._send(readFrame(id, read));
    });
  }

  /**
   * Called from outside, this does not run `_onLost`; only `_lose` adds that. A second call does
   * nothing.
   */
  close(): void {
    if (this._closed) return;
    this._closed = true;
    this._heartbeatTimer?.cancel();
    // Without effect after a valid greeting, since a promise settles only once.
    this._greet(false);
    for (const answer of this._pendingReads.values()) answer(undefined);
    this._pendingReads.clear();
    this._socket.close();
  }

  private async _listen(): Promise<void> {
    try {
      for await (const message of this._socket.messages) {
        if (this._closed) return;
        this._receive(message);
      }
    } catch {
      // A broken connection and an ended one mean the same here.
    }
    this._lose();
  }

  private _receive(message: string | Uint8Array): void {
    const frame = parseFrame(message);
    switch (frame?.kind) {
      case 'pong':
        this._awaitingPong = false;
        break;
      case 'connected':
        if (frame.valid) this._begin();
        else this._lose();
        break;
      case 'reply': {
        const answer = this._pendingReads.get(frame.id);
        // A reply to an unknown or already answered id is ignored, and does not count as a sign of
        // life.
        if (!answer) break;
        this._pendingReads.delete(frame.id);
        this._awaitingPong = false; // any answer proves the connection alive
        answer(frame.read());
        break;
      }
      case 'other':
        break;
      case undefined:
        this._lose();
        break;
      default:
        unreachable(frame);
    }
  }

  private _begin(): void {
    if (this._connected) return;
    this._connected = true;
    // A ping sent on one tick must be followed by a pong or a matched reply before the next, 25 s
    // later, or the connection is given up.
    this._heartbeatTimer = this._clock.every(heartbeatMs, () => {
      if (this._awaitingPong) {
        this._lose();
        return;
      }
      this._awaitingPong = true;
      this._send(pingFrame);
    });
    this._greet(true);
  }

  private _send(frame: string): void {
    try {
      this._socket.send(frame);
    } catch {
      this._lose();
    }
  }

  private _lose(): void {
    if (this._closed) return;
    // Closing sets `_closed`, so the owner hears of the loss at most once and already finds
    // `connected` false.
    this.close();
    this._onLost();
  }
}
