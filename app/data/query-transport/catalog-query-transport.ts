import { buildSettings } from '../../base/build-settings.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { dropOldest } from '../../base/drop-oldest.ts';
import { objectMap, parseObject } from '../../base/json.ts';
import { hex, secureBytes } from '../../base/random.ts';
import { within } from '../../base/time-limit.ts';
import type { Uri } from '../../base/uri.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import type { Sockets } from '../../platform/platform.ts';
import type { CompleteResponse, Headers } from '../bounded-http.ts';
import { CatalogConnection, type TicketRequest } from './catalog-connection.ts';
import type { CatalogReply } from './catalog-frames.ts';
import { ticketEndpointOf } from './catalog-ticket.ts';

/** Ties one read to the session in which it began. */
export interface CatalogQueryLease {
  /** Given when the shopper, or the shop's settings, have changed since. */
  readonly cancelled: AbortSignal;
}

/** A read is answered within this time or goes over HTTP. */
const budgetMs = 1500;
const mostReads = 32;
const mostEtags = 80;
const identityHeaders = new Set([
  'authorization',
  'x-zelvora-pwa',
  'x-zelvora-csrf',
  'x-zelvora-search-session',
  'x-zelvora-client',
]);
const refusals: ReadonlyMap<string, number> = new Map([
  ['catalog_invalid_request', 400],
  ['catalog_unauthorized', 401],
  ['catalog_forbidden', 403],
  ['catalog_rate_limited', 429],
]);

/**
 * Listing reads over one websocket, opened with short-lived tickets. Never fails a read: what is not answered in time falls
 * back to HTTP.
 */
export class CatalogQueryTransport {
  private readonly _baseUri: Uri;
  private readonly _clock: Clock;
  private readonly _connection: CatalogConnection;
  /** The context under which each entity tag was given out, oldest first. */
  private readonly _etagRevisions = new Map<string, string>();
  private _ticketEndpoint: string | undefined;
  private _active = true;
  private _disposed = false;
  /** Aborted, and replaced, when the present shopper's reads have lost their meaning. */
  private _authority = new AbortController();
  private _identity: string | undefined;
  private _readCounter = 0;

  constructor(requestTicket: TicketRequest, baseUri: Uri, sockets: Sockets, clock: Clock = systemClock) {
    this._baseUri = baseUri;
    this._clock = clock;
    this._connection = new CatalogConnection(
      requestTicket,
      sockets,
      [baseUri.host, buildSettings.webAppHost],
      clock,
    );
  }

  /** The shop offers this transport. */
  get offered(): boolean {
    return this._ticketEndpoint !== undefined && !this._disposed;
  }

  get active(): boolean {
    return this._active;
  }

  /** Takes the shop's "catalog_transport" settings. */
  configure(config: unknown): void {
    const endpoint = ticketEndpointOf(config, this._baseUri);
    if (endpoint === this._ticketEndpoint) return;
    this.invalidateContext();
    this._ticketEndpoint = endpoint;
    this._tellConnection();
  }

  /** Whether the socket may be open; reads go over HTTP meanwhile. */
  setActive(active: boolean): void {
    if (active === this._active) return;
    this._active = active;
    this._tellConnection();
    if (active) {
      this._connection.reconnectLater();
    } else {
      this._invalidateAuthority();
      this._connection.disconnect();
    }
  }

  dispose(): void {
    this._disposed = true;
    this._tellConnection();
    this.invalidateContext();
  }

  /** Drops everything that belongs to the present shopper. */
  invalidateContext(): void {
    this._invalidateAuthority();
    this._identity = undefined;
    this._connection.forget();
  }

  /** Names one read, so that the shop counts it once, whichever way it comes. */
  newIntent(): string {
    return hex(secureBytes(16));
  }

  bindContext(headers: Headers): CatalogQueryLease {
    const identity = identityOf(headers);
    if (identity !== this._identity) {
      this.invalidateContext();
      this._identity = identity;
    }
    return { cancelled: this._authority.signal };
  }

  leaseIsCurrent(lease: CatalogQueryLease): boolean {
    return this.offered && this._active && !lease.cancelled.aborted;
  }

  /** The shop's answer to a listing read, or nothing when the caller must ask over HTTP. */
  async products(
    query: ReadonlyMap<string, string>,
    headers: Headers,
    intent: string,
  ): Promise<CompleteResponse | undefined> {
    if (!this.offered || !this._active) return undefined;
    const deadline = this._clock.monotonic() + budgetMs;
    this.bindContext(headers);
    this._connection.bind(headers);
    const { epoch } = this._connection;

    const connected = await this._before(deadline, this._connection.ensure());
    if (connected === undefined || epoch.aborted) return undefined;
    if (!connected) {
      this._connection.reconnectLater();
      return this._connection.rejectedTicket;
    }
    const { socket } = this._connection;
    const isTooLate = this._clock.monotonic() >= deadline;
    if (!socket || isTooLate || socket.pendingReads >= mostReads) return undefined;

    const etag = this.conditionalHeaders(headers)['If-None-Match'];
    const background = headers['X-Zelvora-Search-Intent'] === 'background';
    const id = `catalog-${++this._readCounter}`;
    const reply = await this._before(deadline, socket.read(id, { query, etag, intent, background }));
    if (!reply) {
      this._connection.lose(epoch);
      return undefined;
    }
    const answer = this._judge(reply, etag, epoch);
    return this._clock.monotonic() < deadline ? answer : undefined;
  }

  /** The headers, with their entity tag only if it still means something in the present context. */
  conditionalHeaders(headers: Headers): Headers {
    const { 'If-None-Match': etag, ...others } = headers;
    if (!this.offered || etag === undefined || this._isCurrentEtag(etag)) return headers;
    return others;
  }

  /** What a read that goes over HTTP carries besides its own headers. */
  fallbackHeaders(intent: string, headers: Headers): Headers {
    const { grant } = this._connection;
    const valid = grant && grant.expiresAt > this._clock.now() && identityOf(headers) === this._identity;
    return {
      'X-Zelvora-Catalog-Intent': intent,
      ...(valid ? { 'X-Zelvora-Catalog-Context': grant.ticket } : {}),
    };
  }

  /** True when the shop refused the context that a read over HTTP carried; the read may be repeated without it. */
  retireRejectedReadGrant(response: CompleteResponse): boolean {
    if (!isRetiredGrant(response)) return false;
    this._retireReadGrant();
    return true;
  }

  private _judge(
    reply: CatalogReply,
    sentEtag: string | undefined,
    epoch: AbortSignal,
  ): CompleteResponse | undefined {
    switch (reply.kind) {
      case 'answer':
        return this._judgeAnswer(reply.response, sentEtag);
      case 'refusal': {
        if (reply.code === 'catalog_context_changed' || reply.code === 'catalog_context_expired') {
          this._retireReadGrant();
          return undefined;
        }
        this._connection.lose(epoch);
        const status = refusals.get(reply.code);
        if (status === undefined) return undefined;
        const body = encodeUtf8(JSON.stringify({ code: reply.code }));
        return { status, headers: new Map([['content-type', 'application/json']]), body };
      }
      case 'malformed':
        this._connection.lose(epoch);
        return undefined;
    }
  }

  private _judgeAnswer(
    response: CompleteResponse,
    sentEtag: string | undefined,
  ): CompleteResponse | undefined {
    const { status, headers } = response;
    if (this.retireRejectedReadGrant(response) || status >= 500) return undefined;
    if (status === 304 && (sentEtag === undefined || !this._isCurrentEtag(sentEtag))) return undefined;
    const etag = headers.get('etag');
    if (status === 200 && etag !== undefined) this._rememberEtag(etag);
    if (status === 401 || status === 403) this.invalidateContext();
    return response;
  }

  private _rememberEtag(etag: string): void {
    const { grant } = this._connection;
    if (!grant) return;
    this._etagRevisions.set(etag, grant.contextRevision);
    dropOldest(this._etagRevisions, mostEtags);
  }

  private _isCurrentEtag(etag: string): boolean {
    const { grant } = this._connection;
    return grant !== undefined && this._etagRevisions.get(etag) === grant.contextRevision;
  }

  private _tellConnection(): void {
    this._connection.endpoint = this.offered && this._active ? this._ticketEndpoint : undefined;
  }

  private _invalidateAuthority(): void {
    this._authority.abort();
    this._authority = new AbortController();
  }

  /** The shop has closed this context: the next read opens another one. */
  private _retireReadGrant(): void {
    this._etagRevisions.clear();
    this._connection.retire();
  }

  /** The outcome of work that never fails, or nothing when it comes too late. */
  private _before<T>(deadline: number, work: Promise<T>): Promise<T | undefined> {
    return within(this._clock, deadline - this._clock.monotonic(), work, '').catch(() => undefined);
  }
}

/** Two reads with the same text are made for the same shopper. */
function identityOf(headers: Headers): string {
  const entries = Object.entries(headers).filter(([name]) => identityHeaders.has(name.toLowerCase()));
  return JSON.stringify(entries.sort(([a], [b]) => (a < b ? -1 : 1)));
}

function isRetiredGrant({ status, body }: CompleteResponse): boolean {
  if (status !== 401 && status !== 403 && status !== 409) return false;
  const { code } = objectMap(parseObject(body).error);
  return code === (status === 409 ? 'catalog_context_changed' : 'catalog_context_expired');
}
