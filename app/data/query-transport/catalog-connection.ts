import { BackOff } from '../../base/back-off.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { decodeUtf8, objectMap, parseJson } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { Sockets } from '../../platform/platform.ts';
import type { CompleteResponse, Headers } from '../bounded-http.ts';
import { longestFrame } from './catalog-frames.ts';
import { CatalogSocket } from './catalog-socket.ts';
import { type CatalogTicket, catalogProtocol, readCatalogTicket } from './catalog-ticket.ts';

/** Sends a bounded GET that ends at once when the signal is given. */
export type TicketRequest = (url: string, headers: Headers, signal: AbortSignal) => Promise<CompleteResponse>;

const ticketMs = 5000;
const openingMs = 1500;
const unsupportedPauseMs = 30_000;

/** Keeps one catalog websocket open while it is wanted: tickets, renewal, back-off. */
export class CatalogConnection {
  private readonly _requestTicket: TicketRequest;
  private readonly _sockets: Sockets;
  private readonly _hosts: readonly string[];
  private readonly _clock: Clock;
  private readonly _backOff = new BackOff(2000, 32_000);
  private _endpoint: string | undefined;
  private _boundHeaders: Headers | undefined;
  /** Outlives its socket: until it expires it also speaks for reads over HTTP. */
  private _grant: CatalogTicket | undefined;
  private _rejectedTicket: CompleteResponse | undefined;
  /** Aborted, and replaced, by every disconnect: what was begun before has no effect any more. */
  private _epoch = new AbortController();
  private _connecting: Promise<boolean> | undefined;
  private _socket: CatalogSocket | undefined;
  private _reconnectTimer: Timer | undefined;
  private _expiryTimer: Timer | undefined;
  private _unsupportedUntil = 0;

  /** The socket may only lead to one of `hosts`. */
  constructor(requestTicket: TicketRequest, sockets: Sockets, hosts: readonly string[], clock: Clock) {
    this._requestTicket = requestTicket;
    this._sockets = sockets;
    this._hosts = hosts;
    this._clock = clock;
  }

  /** Where tickets are given out; nothing while no socket is wanted. */
  set endpoint(endpoint: string | undefined) {
    this._endpoint = endpoint;
  }

  get epoch(): AbortSignal {
    return this._epoch.signal;
  }

  get socket(): CatalogSocket | undefined {
    return this._socket;
  }

  get grant(): CatalogTicket | undefined {
    return this._grant;
  }

  /** The shop's answer when it refused the last ticket to this shopper. */
  get rejectedTicket(): CompleteResponse | undefined {
    return this._rejectedTicket;
  }

  /** Tickets are asked for with the headers of the last read. */
  bind(headers: Headers): void {
    this._boundHeaders = headers;
  }

  /** Whether a socket is open, after trying to open one if now is the time. Never fails. */
  async ensure(): Promise<boolean> {
    if (!this._endpoint) return false;
    if (this._socket?.connected) {
      if (this._grant && this._grant.expiresAt > this._clock.now()) return true;
      this.disconnect(); // the phone's clock was put forward, past the timer that ends this socket
    }
    if (this._reconnectTimer || this._unsupportedUntil > this._clock.monotonic()) return false;
    if (!this._connecting) {
      const connecting = this._connect(this.epoch).finally(() => {
        if (this._connecting === connecting) this._connecting = undefined;
      });
      this._connecting = connecting;
    }
    return this._connecting;
  }

  /** Gives up the socket of that epoch and tries again later. */
  lose(epoch: AbortSignal): void {
    if (epoch.aborted) return;
    this.disconnect();
    this.reconnectLater();
  }

  /** Ends the socket or the attempt to open one; every read under way is answered with nothing. */
  disconnect(): void {
    this._epoch.abort();
    this._epoch = new AbortController();
    this._connecting = undefined;
    this._stopWaiting();
    this._expiryTimer?.cancel();
    const socket = this._socket;
    this._socket = undefined;
    socket?.close();
  }

  /** Disconnects, and the next read gets a new ticket. */
  retire(): void {
    this._grant = undefined;
    this.disconnect();
  }

  /** Retires, and nothing of the present shopper stays. */
  forget(): void {
    this._boundHeaders = undefined;
    this._rejectedTicket = undefined;
    this._unsupportedUntil = 0;
    this._backOff.reset();
    this.retire();
  }

  reconnectLater(): void {
    if (!this._endpoint || !this._boundHeaders || this._reconnectTimer) return;
    if (this._unsupportedUntil > this._clock.monotonic()) return;
    // Phones that lost the shop at the same moment do not come back at the same moment.
    const spread = Math.floor(Math.random() * 250);
    this._reconnectTimer = this._clock.after(this._backOff.next() + spread, async () => {
      this._reconnectTimer = undefined;
      if (!(await this.ensure())) this.reconnectLater();
    });
  }

  private async _connect(epoch: AbortSignal): Promise<boolean> {
    if (!this._boundHeaders || !this._endpoint) return false;
    const { 'If-None-Match': _, ...bound } = this._boundHeaders;
    const headers = { Accept: 'application/json', ...bound };
    this._rejectedTicket = undefined;
    try {
      const asking = this._requestTicket(this._endpoint, headers, epoch);
      const answer = await within(this._clock, ticketMs, asking, 'Catalog ticket timed out');
      if (epoch.aborted) return false;
      const ticket = this._readTicket(answer, headers);
      if (!ticket) return false;
      this._grant = ticket;
      return await this._open(ticket, epoch);
    } catch {
      this.lose(epoch); // the read goes over HTTP, which tells what is wrong if anything is
      return false;
    }
  }

  private _readTicket(answer: CompleteResponse, headers: Headers): CatalogTicket | undefined {
    const document = parseJson(decodeUtf8(answer.body) ?? '');
    if (answer.status !== 200) {
      this._grant = undefined;
      if (answer.status === 503 && objectMap(document).error === 'catalog_context_unsupported') this._pause();
      if (answer.status >= 400 && answer.status < 500) {
        // The shop refuses this shopper: the read is told so, and nobody asks again until the next one.
        this._rejectedTicket = answer;
        this._boundHeaders = undefined;
      }
      return undefined;
    }
    if (document === undefined) throw new FormatError('Unreadable catalog ticket');
    if (objectMap(document).eligible === false) {
      this._pause();
      return undefined;
    }
    const identified = Object.entries(headers).some(
      ([name, value]) => /^(?:authorization|x-zelvora-pwa)$/i.test(name) && value !== '',
    );
    return readCatalogTicket(document, { hosts: this._hosts, identified, now: this._clock.now() });
  }

  private async _open(ticket: CatalogTicket, epoch: AbortSignal): Promise<boolean> {
    const protocols = [catalogProtocol, `zelvora.catalog.ticket.${ticket.ticket}`];
    const opening = this._sockets.connect({
      url: ticket.url,
      protocols,
      mostBytes: longestFrame * 3, // each character takes three bytes at most
      packed: true,
      signal: epoch,
    });
    const channel = await within(this._clock, openingMs, opening, 'Catalog socket timed out');
    if (epoch.aborted || channel.protocol !== catalogProtocol) {
      channel.close();
      return false;
    }
    const socket = new CatalogSocket(channel, this._clock, () => this.lose(epoch));
    this._socket = socket;
    const greeted = await within(this._clock, openingMs, socket.greeted, 'Catalog greeting timed out');
    if (!greeted || epoch.aborted) return false;
    this._backOff.reset();
    this._stopWaiting();
    this._expiryTimer = this._clock.after(ticket.expiresAt - this._clock.now(), () => this.lose(epoch));
    return true;
  }

  private _pause(): void {
    this._unsupportedUntil = this._clock.monotonic() + unsupportedPauseMs;
  }

  private _stopWaiting(): void {
    this._reconnectTimer?.cancel();
    this._reconnectTimer = undefined;
  }
}
