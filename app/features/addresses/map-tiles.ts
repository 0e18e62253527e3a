import { buildSettings } from '../../base/build-settings.ts';
import { type Clock, delay, systemClock } from '../../base/clock.ts';
import { isLost } from '../../base/is-lost.ts';
import { BoundedHttp, type CompleteResponse } from '../../data/bounded-http.ts';
import { freshUntil } from '../../data/images/fresh-until.ts';
import { ImageFileStore } from '../../data/images/image-file-store.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import { StoreException } from '../../data/store-exception.ts';
import type { Platform } from '../../platform/platform.ts';

const disk = { folder: 'map-tiles', maxFiles: 20_000, maxBytes: 67_108_864 };
const largestTile = 2_097_152;
/** Pause before a lost tile is asked for again. */
const waits = [500, 1500];
/** User agent: map services want to know who asks. */
const userAgent = `Zelvora/0.1 (${buildSettings.applicationId}; ${shopOrigin})`;

/** One disk cache for all maps of the phone. */
const stores = new WeakMap<Platform['files'], ImageFileStore>();

/** Loads map tiles through the host, with a cache on the phone's disk. */
export class MapTiles {
  private readonly _template: string;
  private readonly _http: BoundedHttp;
  private readonly _store: ImageFileStore;
  private readonly _clock: Clock;

  constructor(platform: Pick<Platform, 'http' | 'files'>, template: string, clock: Clock = systemClock) {
    this._template = template;
    this._http = new BoundedHttp(platform.http, clock);
    this._clock = clock;
    const store = stores.get(platform.files) ?? new ImageFileStore(platform.files, clock, disk);
    stores.set(platform.files, store);
    this._store = store;
  }

  /** Fails when the tile can't be had; an old one is better than none. */
  async load(zoom: number, x: number, y: number, signal?: AbortSignal): Promise<Uint8Array> {
    const url = this._template
      .replaceAll('{z}', String(zoom))
      .replaceAll('{x}', String(x))
      .replaceAll('{y}', String(y));
    const stored = await this._store.read(url);
    if (stored && stored.validUntil > this._clock.now()) return stored.bytes;
    try {
      const { status, headers, body } = await this._ask(url, stored?.etag, signal);
      const bytes = status === 304 && stored ? stored.bytes : status === 200 ? body : undefined;
      if (!bytes) throw new StoreException(status);
      const validUntil = freshUntil(headers, this._clock.now());
      const etag = headers.get('etag') ?? stored?.etag;
      if (validUntil !== undefined) void this._store.write(url, { bytes, validUntil, etag });
      return bytes;
    } catch (error) {
      if (stored) return stored.bytes;
      throw error;
    }
  }

  /** A tile that the line loses would leave a hole for as long as the shopper looks at it. */
  private async _ask(
    url: string,
    etag: string | undefined,
    signal: AbortSignal | undefined,
  ): Promise<CompleteResponse> {
    const headers = { 'User-Agent': userAgent, ...(etag && { 'If-None-Match': etag }) };
    for (let attempt = 0; ; attempt++) {
      try {
        return await this._http.send('GET', url, headers, { maxBytes: largestTile, signal });
      } catch (error) {
        const wait = waits[attempt];
        if (wait === undefined || !isLost(error)) throw error;
        await delay(this._clock, wait, signal);
      }
    }
  }

  /** Ends whatever is under way: the map is gone. */
  close(): void {
    this._http.close();
  }
}
