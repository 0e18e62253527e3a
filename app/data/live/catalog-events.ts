import { buildSettings } from '../../base/build-settings.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { ConnectionError } from '../../base/errors.ts';
import { Generation, type Run } from '../../base/generation.ts';
import { isJsonObject, objectMap, parseJson, textForm } from '../../base/json.ts';
import { reportError } from '../../base/report-error.ts';
import { Throttle } from '../../base/throttle.ts';
import { within } from '../../base/time-limit.ts';
import { encodeQuery, Uri } from '../../base/uri.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import type { HttpClient, Preferences } from '../../platform/platform.ts';
import { readPdpViewerCounts, type ViewerCounts } from '../viewer-counts.ts';
import type { CatalogListener } from './catalog-listener.ts';
import { catalogEventKinds, viewerPresenceKind } from './event-kinds.ts';
import { inTurns } from './in-turns.ts';
import { readStreamedEvents, type StreamedEvent } from './streamed-events.ts';

const cursorKey = 'events.cursor';
const storingMs = 1000;
const readyKind = 'realtime.ready';

/** Reads the shop's public event stream, which needs no sign-in, while the shopper's websocket is not there. */
export class CatalogEvents {
  private readonly _http: HttpClient;
  private readonly _preferences: Preferences;
  private readonly _listener: CatalogListener;
  private readonly _clock: Clock;
  private readonly _runs = new Generation();
  private _url: string | undefined;
  private _presenceProduct: number | undefined;
  private _transfer: AbortController | undefined;
  private _retry: Timer | undefined;
  private _failures = 0;
  /** The reset that this connection has already told of. */
  private _lastReset: number | undefined;
  /** How far the stream was heard. Many events in a row are noted together, a moment later. */
  private _cursor: number;
  private readonly _storing: Throttle;

  constructor(options: {
    http: HttpClient;
    preferences: Preferences;
    listener: CatalogListener;
    clock?: Clock;
  }) {
    this._http = options.http;
    this._preferences = options.preferences;
    this._listener = options.listener;
    this._clock = options.clock ?? systemClock;
    this._cursor = this._preferences.getInt(cursorKey) ?? 0;
    this._storing = new Throttle(this._clock, storingMs, () => this._store());
  }

  start(url: string): void {
    if (url === this._url) return;
    this.stop();
    this._url = url;
    void this._listen(url, this._runs.next());
  }

  stop(): void {
    this._runs.end();
    this._retry?.cancel();
    this._transfer?.abort();
    if (this._url !== undefined) this._store();
    this._url = undefined;
  }

  /** Whose viewers the shop tells of; nothing when no product is open. */
  setPresenceProduct(productId: number | undefined): void {
    if (productId === this._presenceProduct) return;
    this._presenceProduct = productId;
    const url = this._url;
    if (url === undefined) return;
    this.stop();
    this.start(url);
  }

  private _store(): void {
    // A place that was not stored only makes the shop tell some events again.
    if (this._preferences.getInt(cursorKey) !== this._cursor)
      void this._preferences.setInt(cursorKey, this._cursor);
  }

  private async _listen(url: string, run: Run): Promise<void> {
    const address = this._address(url);
    if (!address) return;
    const transfer = new AbortController();
    this._transfer = transfer;
    try {
      const opening = this._http.send({
        url: address,
        headers: { Accept: 'text/event-stream' },
        signal: transfer.signal,
      });
      const response = await within(this._clock, 18_000, opening, 'Event stream timed out');
      if (response.status !== 200) throw new ConnectionError('Event stream unavailable', { url });
      this._lastReset = undefined;
      for await (const event of inTurns(readStreamedEvents(response.body))) {
        if (run.stale) return;
        this._receive(event);
      }
    } catch {
      if (!run.stale) this._failures++; // whatever went wrong, the next attempt comes later
    } finally {
      transfer.abort();
    }
    if (run.stale) return;
    const wait = 2000 * 2 ** Math.min(this._failures, 5);
    this._retry = this._clock.after(wait, () => void this._listen(url, run));
  }

  /** What to ask for; nothing unless the address is one of the shop's own. */
  private _address(url: string): string | undefined {
    const uri = Uri.parse(url);
    if (uri?.scheme !== 'https' || uri.port !== 443 || uri.userInfo) return undefined;
    const isPublicStream = uri.host === buildSettings.webAppHost && uri.path === '/app-api/public-events';
    if (uri.host !== buildSettings.storeHost && !isPublicStream) return undefined;
    const position: [string, string][] = [];
    if (this._cursor > 0) position.push(['last_event_id', String(this._cursor)]);
    if (this._presenceProduct !== undefined) {
      position.push(['presence_product', String(this._presenceProduct)]);
    }
    const query = [uri.query, encodeQuery(position)].filter(Boolean).join('&');
    return uri.replace({ query: query || null, fragment: null }).toString();
  }

  private _receive({ id, data: text }: StreamedEvent): void {
    const event = parseJson(text);
    const kind = isJsonObject(event) ? textForm(event.name) : undefined;
    const data = objectMap(isJsonObject(event) ? event.data : undefined);
    if (kind === viewerPresenceKind) {
      // Counts are never replayed: with a number they are not what they seem.
      if (id === 0) this._showViewers(readPdpViewerCounts(data));
      return;
    }
    const hasMoved = id !== this._cursor;
    const isCatalogKind = kind !== undefined && catalogEventKinds.has(kind);
    const isReset = data.cursor_reset_required === true && (isCatalogKind || kind === readyKind);
    const isValid = kind !== undefined && (!isReset || (data.cursor === id && id >= 0));
    if (isReset && isValid && id === this._lastReset && !hasMoved) return;

    this._failures = 0;
    if (!isValid) return;
    if (isReset) this._lastReset = id;
    // A greeting from another place than ours says, like a reset, that events were missed.
    const hasMissed = isReset || (kind === readyKind && hasMoved);
    if (!hasMissed && id <= this._cursor) return;
    this._cursor = id;
    this._storing.request();
    if (!hasMissed && !isCatalogKind) return;
    const change = hasMissed ? CatalogChange.full : CatalogChange.event(kind, data);
    this._tell(() => this._listener.onCatalogChange(change));
  }

  private _showViewers(counts: ViewerCounts | undefined): void {
    if (!counts || counts.productId !== this._presenceProduct) return;
    this._tell(() => this._listener.onViewerCounts(counts));
  }

  /** One event that could not be applied must not cost the connection. */
  private _tell(listener: () => void): void {
    try {
      listener();
    } catch (error) {
      reportError(error);
    }
  }
}
