import { BackOff } from '../../base/back-off.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import { reportError } from '../../base/report-error.ts';
import { unreachable } from '../../base/unreachable.ts';
import { Uri } from '../../base/uri.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import type { HostSocket, Preferences } from '../../platform/platform.ts';
import type { Account } from '../session/account.ts';
import { shopperProtocol } from '../shopper-socket.ts';
import type { CatalogListener } from './catalog-listener.ts';
import { accountInvalidatedKind, type ShopEvent } from './event-kinds.ts';
import { inTurns } from './in-turns.ts';
import { ShopperCursor } from './shopper-cursor.ts';
import { readShopperFrame, type ShopperFrame } from './shopper-frame.ts';

export interface ShopperListener extends CatalogListener {
  readonly onEvent: (event: ShopEvent) => void;
  /** Hears of each outage once, also when no connection ever came up. */
  readonly onConnection: (connected: boolean) => void;
}

const longestFrame = 65_536;

/**
 * Keeps the shopper's websocket open while it is wanted. The shop tells on it what happens to the catalog
 * and to the signed-in account, from where this shopper last stopped listening.
 */
export class ShopperEvents {
  private readonly _auth: Account;
  private readonly _preferences: Preferences;
  private readonly _listener: ShopperListener;
  private readonly _clock: Clock;
  private readonly _connections = new Generation();
  private readonly _backOff = new BackOff(3000, 48_000);
  private _endpoint: string | undefined;
  private _owner: string | undefined;
  private _cursor: ShopperCursor;
  /** Held from the first attempt to the end of a connection. */
  private _line: AbortController | undefined;
  private _socket: HostSocket | undefined;
  private _retry: Timer | undefined;
  private _connected = false;
  /** The shop has greeted the present shopper in this run. */
  private _hasListened = false;
  private _outageReported = false;
  /** The reset that this connection has already told of. */
  private _lastReset: number | undefined;
  private _presenceProduct: number | undefined;
  private _subscriptions = 0;

  constructor(options: {
    auth: Account;
    preferences: Preferences;
    listener: ShopperListener;
    clock?: Clock;
  }) {
    this._auth = options.auth;
    this._preferences = options.preferences;
    this._listener = options.listener;
    this._clock = options.clock ?? systemClock;
    this._cursor = this._readCursor();
  }

  get connected(): boolean {
    return this._connected;
  }

  /** A first connection is on its way, and nobody has heard of a failure. */
  get connecting(): boolean {
    return this._endpoint !== undefined && !this._connected && !this._outageReported;
  }

  /** The listener has heard of a lost connection that is not back yet. */
  get outageReported(): boolean {
    return this._outageReported;
  }

  /** Keeps a connection of the present shopper to the endpoint; begins a new one when either has changed. */
  start(endpoint: string): void {
    const owner = this._auth.sessionIdentity;
    if (endpoint !== this._endpoint || owner !== this._owner) {
      this.stop();
      this._endpoint = endpoint;
      if (owner !== this._owner) this._hasListened = false;
      this._owner = owner;
      this._cursor = this._readCursor();
      this._backOff.reset();
    } else if (this._line || this._retry?.active) return;
    void this._connect(endpoint);
  }

  stop(): void {
    this._hangUp();
    this._cursor.store();
    this._retry?.cancel();
    this._endpoint = undefined;
    this._outageReported = false;
    this._setConnected(false);
  }

  /** The shop can be reached again: whoever waits for the next attempt waits no longer. */
  hurry(): void {
    const { _endpoint: endpoint, _retry: retry } = this;
    if (endpoint === undefined || !retry?.active) return;
    retry.cancel();
    void this._connect(endpoint);
  }

  /** Whose viewers the shop tells of; nothing when no product is open. */
  setPresenceProduct(productId: number | undefined): void {
    if (productId === this._presenceProduct) return;
    this._presenceProduct = productId;
    if (this._connected) this._subscribe();
  }

  private _readCursor(): ShopperCursor {
    return new ShopperCursor(this._preferences, this._auth, this._clock);
  }

  private async _connect(endpoint: string): Promise<void> {
    const connection = this._connections.next();
    const line = new AbortController();
    this._line = line;
    this._lastReset = undefined;
    try {
      const address = Uri.parse(endpoint);
      if (!address) throw new FormatError('Unreadable shopper endpoint');
      const socket = await this._auth.openEventChannel(address, String(this._cursor.value), line.signal);
      if (connection.stale) {
        socket.close();
        return;
      }
      this._socket = socket;
      if (socket.protocol !== shopperProtocol) throw new FormatError('Shopper protocol was not negotiated');
      this._setConnected(true);
      for await (const message of inTurns(socket.messages)) {
        if (connection.stale) return;
        this._receive(message);
      }
    } catch {
      // Refused, broken or ended: a connection is missing, and the next attempt makes up for it.
    }
    if (!connection.stale) this._reconnect(endpoint);
  }

  private _reconnect(endpoint: string): void {
    const isNews = this._backOff.failures === 0;
    // Phones that lost the shop at the same moment do not come back at the same moment.
    const wait = this._backOff.next() + Math.floor(Math.random() * 800);
    this._hangUp();
    this._retry = this._clock.after(wait, () => void this._connect(endpoint));
    if (!this._outageReported) {
      this._outageReported = true;
      this._connected = false;
      this._listener.onConnection(false);
    }
    // The shop may have ended the session; the profile tells. Otherwise its next reading does.
    if (isNews && this._auth.hasAccount) this._auth.refreshProfile().catch(() => undefined);
  }

  private _hangUp(): void {
    this._connections.end();
    this._line?.abort();
    this._line = undefined;
    this._socket?.close();
    this._socket = undefined;
  }

  private _setConnected(connected: boolean): void {
    if (connected === this._connected) return;
    this._connected = connected;
    if (connected) {
      this._outageReported = false;
      if (this._presenceProduct !== undefined) this._subscribe();
    }
    this._listener.onConnection(connected);
  }

  private _subscribe(): void {
    const id = `viewer-presence-${++this._subscriptions}`;
    const data = { product_id: this._presenceProduct ?? 0 };
    this._socket?.send(JSON.stringify({ id, command: 'viewer.presence.subscribe', data }));
  }

  private _receive(message: string | Uint8Array): void {
    if (typeof message !== 'string' || message.length > longestFrame) return;
    const frame = readShopperFrame(message);
    try {
      if (frame) this._take(frame);
    } catch (error) {
      reportError(error); // one event that could not be applied must not cost the connection
    }
  }

  private _take(frame: ShopperFrame): void {
    switch (frame.kind) {
      case 'connected': {
        this._backOff.reset();
        const isNew = !this._hasListened && this._cursor.value === 0;
        this._hasListened = true;
        if (!frame.reset) return;
        if (frame.cursor !== undefined) this._cursor.value = frame.cursor;
        // Who has never listened on this phone has missed nothing: everything was read a moment ago.
        if (isNew) return;
        this._listener.onCatalogChange(CatalogChange.full);
        this._tell({ about: 'account', name: accountInvalidatedKind, eventId: undefined });
        return;
      }
      case 'viewers':
        if (frame.counts.productId === this._presenceProduct) this._listener.onViewerCounts(frame.counts);
        return;
      case 'catalog-reset':
        if (frame.cursor === this._lastReset && frame.cursor === this._cursor.value) return;
        this._lastReset = frame.cursor;
        this._cursor.value = frame.cursor;
        this._listener.onCatalogChange(CatalogChange.full);
        return;
      case 'event':
        if (frame.sequence <= this._cursor.value) return;
        this._cursor.value = frame.sequence;
        if (frame.event) this._tell(frame.event);
        return;
      default:
        unreachable(frame);
    }
  }

  private _tell(event: ShopEvent): void {
    if (event.about === 'catalog' || this._auth.hasAccount) this._listener.onEvent(event);
  }
}
