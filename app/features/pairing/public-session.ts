import { encodeBase64Url } from '../../base/base64.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import type { JsonObject } from '../../base/json.ts';
import { secureBytes } from '../../base/random.ts';
import { sameText } from '../../base/same-text.ts';
import { within } from '../../base/time-limit.ts';
import { headerOf, isLoopbackAddress, isSocketUpgrade } from '../../platform/loopback-request.ts';
import type { HostSocket, LoopbackRequest, LoopbackServer, Platform } from '../../platform/platform.ts';
import { productIdUrl } from '../links/page-paths.ts';
import { pairingProof, pairingWords } from './pairing-proof.ts';
import { isProductId, longestFrame, type Offer, readOffer, readPeerFrame } from './peer-frame.ts';

export type PairingStatus = 'starting' | 'waiting' | 'connected' | 'closed';

/** Tells whether the session that asks is still the live one. */
export type StillValid = () => boolean;

/** Decides on what the other application offers: a product's id, or a setting with its new value. */
export type OnOffer = (
  kind: Offer['kind'],
  value: Offer['value'],
  stillValid: StillValid,
) => Promise<boolean>;

const path = '/zelvora/product';
const address = '127.0.0.1';
const lifeMs = 300_000;
const handshakeMs = 8000;
const connectMs = 7000;
const idleMs = 6000;
const pingMs = 15_000;
const waitingConnections = 3;
const mostFrames = 120;

/** What is known of the application at the other end. */
interface Peer {
  readonly socket: HostSocket;
  readonly key: string;
  readonly allowSettings: boolean;
  /** Our own, for this conversation alone. */
  readonly nonce: string;
  lastId: number;
  frames: number;
}

/** What `start` was given, and whether that very session still lives. */
interface Session {
  readonly key: string;
  readonly allowSettings: boolean;
  readonly isValid: StillValid;
}

/**
 * A short conversation with another application on this phone, which the shopper starts with that application's
 * temporary key. Both sides authenticate with it before anything else is heard, and the first broken rule ends all.
 */
export class PublicSession {
  private readonly _onOffer: OnOffer;
  private readonly _onChanged: (status: PairingStatus) => void;
  private readonly _platform: Pick<Platform, 'loopback' | 'sockets'>;
  private readonly _clock: Clock;
  private readonly _generation = new Generation();
  private _active = false;
  private _ready = false;
  /** An offer waits for its outcome. */
  private _busy = false;
  /** Somebody has passed the door: nobody else will. */
  private _claimed = false;
  private _timers: Timer[] = [];
  private _handshakeTimer: Timer | undefined;
  private _server: LoopbackServer | undefined;
  private _peer: Peer | undefined;
  private _client: AbortController | undefined;
  private _isValid: StillValid = () => false;

  constructor(
    onOffer: OnOffer,
    onChanged: (status: PairingStatus) => void,
    platform: Pick<Platform, 'loopback' | 'sockets'>,
    clock: Clock = systemClock,
  ) {
    this._onOffer = onOffer;
    this._onChanged = onChanged;
    this._platform = platform;
    this._clock = clock;
  }

  static readonly validId: (text: string) => boolean = isProductId;
  static readonly proof = pairingProof;

  /** From `start` until `stop`. */
  get active(): boolean {
    return this._active;
  }

  /** Both sides have shown that they know the key. */
  get ready(): boolean {
    return this._ready;
  }

  /** Where the other application finds this one; only while this one is the host. */
  get port(): number | undefined {
    return this._server?.port;
  }

  /** Without a port the other application comes to this one, else this one goes to that port. */
  async start(key: string, port: number | undefined, allowSettings: boolean): Promise<void> {
    const isPort = port === undefined || (Number.isInteger(port) && port >= 1024 && port <= 65_535);
    if (this._active || !/^[a-f0-9]{32}$/.test(key) || !isPort) throw new FormatError('invalid_pairing');
    const run = this._generation.next();
    const since = this._clock.monotonic();
    const isValid = () => this._active && !run.stale && this._clock.monotonic() - since < lifeMs;
    this._isValid = isValid;
    this._active = true;
    this._claimed = false;
    this._timers.push(this._clock.after(lifeMs, () => this.stop()));
    this._onChanged('starting');
    const session = { key, allowSettings, isValid };
    try {
      if (port === undefined) await this._host(session);
      else await this._connect(port, session);
    } catch {
      if (isValid()) this.stop();
      throw new FormatError('connection_unavailable');
    }
  }

  stop(): void {
    if (!this._active) return;
    this._active = false;
    this._generation.end();
    for (const timer of this._timers) timer.cancel();
    this._timers = [];
    this._ready = false;
    this._busy = false;
    const { _peer: peer, _server: server, _client: client } = this;
    this._peer = undefined;
    this._server = undefined;
    this._client = undefined;
    peer?.socket.close();
    void server?.close().catch(() => undefined); // the phone's side is gone, and the server with it
    client?.abort();
    this._onChanged('closed');
  }

  /** Gives the other application the public link of a product; false when nobody is there to take it. */
  sendProduct(productId: string): boolean {
    if (!this._ready || !this._peer || !this._isValid() || !isProductId(productId)) return false;
    const url = productIdUrl(productId).toString();
    this._peer.socket.send(JSON.stringify({ event: 'product', product_id: productId, url }));
    return true;
  }

  private async _host(session: Session): Promise<void> {
    const server = await this._platform.loopback.listen((request) => this._accept(request, session), {
      backlog: waitingConnections,
      idleTimeoutMs: idleMs,
    });
    if (!session.isValid()) {
      await server.close();
      return;
    }
    this._server = server;
    this._onChanged('waiting');
  }

  private async _connect(port: number, session: Session): Promise<void> {
    const client = new AbortController();
    this._client = client;
    const connecting = this._platform.sockets.connect({
      url: `ws://${address}:${port}${path}`,
      pingIntervalMs: pingMs,
      mostBytes: longestFrame,
      signal: client.signal,
    });
    try {
      const socket = await within(this._clock, connectMs, connecting, 'Nobody answers there');
      if (session.isValid()) this._attach(socket, session);
      else socket.close();
    } catch (error) {
      client.abort();
      throw error;
    }
  }

  private _accept(request: LoopbackRequest, session: Session): void {
    const isAdmitted =
      session.isValid() &&
      !this._claimed &&
      request.method === 'GET' &&
      isLoopbackAddress(request.remoteAddress) &&
      headerOf(request, 'origin') === undefined &&
      this.port !== undefined &&
      headerOf(request, 'host') === `${address}:${this.port}` &&
      request.target === path &&
      isSocketUpgrade(request);
    if (!isAdmitted) {
      request.refuse();
      return;
    }
    this._claimed = true;
    request.upgrade({ pingIntervalMs: pingMs, mostBytes: longestFrame }).then(
      (socket) => {
        if (session.isValid()) this._attach(socket, session);
        else socket.close();
      },
      () => {
        if (session.isValid()) this.stop();
      },
    );
  }

  private _attach(socket: HostSocket, { key, allowSettings, isValid }: Session): void {
    const nonce = encodeBase64Url(secureBytes(24));
    const peer: Peer = { socket, key, allowSettings, nonce, lastId: 0, frames: 0 };
    this._peer = peer;
    this._send(peer, { event: 'challenge', nonce });
    this._handshakeTimer = this._clock.after(handshakeMs, () => this.stop());
    this._timers.push(this._handshakeTimer);
    void this._listen(peer, isValid);
  }

  private async _listen(peer: Peer, isValid: StillValid): Promise<void> {
    try {
      for await (const frame of peer.socket.messages) {
        if (!isValid()) return;
        if (!this._hear(frame, peer, isValid)) break;
      }
    } catch {
      // A connection that breaks has ended like any other.
    }
    if (isValid()) this.stop();
  }

  /** Answers one frame; false when it breaks a rule. */
  private _hear(frame: string | Uint8Array, peer: Peer, isValid: StillValid): boolean {
    const message = readPeerFrame(frame);
    if (++peer.frames > mostFrames || !message) return false;
    return this._ready ? this._answer(message, peer, isValid) : this._shakeHands(message, peer);
  }

  private _shakeHands(message: JsonObject, peer: Peer): boolean {
    const { nonce, proof } = message;
    if (Object.keys(message).length !== 2 || typeof nonce !== 'string' || typeof proof !== 'string')
      return false;
    const proofOf = (role: string) => pairingProof(peer.key, role, peer.nonce, nonce);
    if (!/^[A-Za-z0-9_-]{32}$/.test(nonce) || !sameText(proof, proofOf(pairingWords.peer))) return false;
    this._handshakeTimer?.cancel();
    this._ready = true;
    this._send(peer, {
      event: 'ready',
      proof: proofOf(pairingWords.application),
      settings: peer.allowSettings,
    });
    this._onChanged('connected');
    return true;
  }

  private _answer(request: JsonObject, peer: Peer, isValid: StillValid): boolean {
    const id = ++peer.lastId;
    if (request.id !== id) return false;
    const offer = readOffer(request, peer.allowSettings);
    if (request.op === 'ping' && Object.keys(request).length === 2) this._send(peer, { id, status: 'pong' });
    else if (this._busy) this._send(peer, { id, status: 'busy' });
    else if (offer) void this._decide(id, offer, peer, isValid);
    else this._send(peer, { id, status: 'refused' });
    return true;
  }

  /** The shopper may take long; what was said when the session is over counts for nothing. */
  private async _decide(id: number, offer: Offer, peer: Peer, isValid: StillValid): Promise<void> {
    this._busy = true;
    try {
      const isAccepted = await this._onOffer(offer.kind, offer.value, isValid);
      if (!isValid()) return;
      this._send(peer, { id, status: isAccepted ? 'accepted' : 'declined' });
      this._busy = false;
    } catch {
      if (isValid()) this.stop();
    }
  }

  private _send(peer: Peer, message: JsonObject): void {
    peer.socket.send(JSON.stringify(message));
  }
}
