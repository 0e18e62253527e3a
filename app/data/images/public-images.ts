import { type Clock, systemClock } from '../../base/clock.ts';
import { ConnectionError } from '../../base/errors.ts';
import type { Platform } from '../../platform/platform.ts';
import { DecodedPicture } from './decoded-picture.ts';
import type { PictureDecoder } from './picture-decoder.ts';
import { PublicImageCache } from './public-image-cache.ts';
import { PublicImagePreviews } from './public-image-previews.ts';
import { PublicImageTransfers } from './public-image-transfers.ts';

/** Decoded pictures are kept up to this size, the ones used last. */
const maxDecodedBytes = 67_108_864;

export interface ImageLoadOptions {
  /** Tells that the picture is no longer wanted; a download that nobody wants is not begun. */
  readonly signal?: AbortSignal;
}

/** Every public picture of the shop, from its address to pixels. The application has one. */
export class PublicImages {
  /** How far each address has come. */
  readonly transfers: PublicImageTransfers;
  readonly previews = new PublicImagePreviews();
  private readonly _cache: PublicImageCache;
  private readonly _decoder: PictureDecoder;
  private readonly _decoded = new Map<string, DecodedPicture>();
  private readonly _decodings = new Map<string, Decoding>();
  private _decodedBytes = 0;

  constructor(
    platform: Pick<Platform, 'http' | 'files'>,
    decoder: PictureDecoder,
    clock: Clock = systemClock,
  ) {
    this.transfers = new PublicImageTransfers(clock);
    this._cache = new PublicImageCache(platform, this.transfers, clock);
    this._decoder = decoder;
  }

  publicImageProvider(url: string): PublicImageProvider {
    return {
      url,
      available: (width) => this._available(keyOf(url, width)),
      load: (width, options = {}) => this._load(url, width, options),
      evict: (width) => this._evict(url, width),
    };
  }

  private _available(key: string): DecodedPicture | undefined {
    const picture = this._decoded.get(key);
    if (!picture) return undefined;
    this._decoded.delete(key); // to the end: used last
    this._decoded.set(key, picture);
    return picture.clone();
  }

  private _load(url: string, width: number | undefined, options: ImageLoadOptions): Promise<DecodedPicture> {
    const key = keyOf(url, width);
    const available = this._available(key);
    if (available) return Promise.resolve(available);
    let decoding = this._decodings.get(key);
    if (!decoding) {
      decoding = new Decoding(url);
      this._decodings.set(key, decoding);
      void this._decode(url, width, decoding);
    }
    return decoding.join(options);
  }

  private async _decode(url: string, width: number | undefined, decoding: Decoding): Promise<void> {
    const key = keyOf(url, width);
    const isCurrent = () => this._decodings.get(key) === decoding;
    try {
      const bytes = await this._cache.load(url, decoding);
      const source = await this._decoder.decode(bytes, width).catch(async (error: unknown) => {
        await this._cache.remove(url);
        throw error;
      });
      const picture = DecodedPicture.of(source);
      decoding.finish(picture);
      if (isCurrent()) this._keep(key, picture);
      else picture.release();
    } catch (error) {
      // A caller may have come just as the download was given up for want of one.
      const wasGivenUp = error instanceof ConnectionError && error.aborted;
      if (wasGivenUp && decoding.wanted) return this._decode(url, width, decoding);
      decoding.fail(error);
    }
    if (isCurrent()) this._decodings.delete(key);
  }

  private _keep(key: string, picture: DecodedPicture): void {
    this._decoded.set(key, picture);
    this._decodedBytes += picture.bytes;
    for (const oldest of this._decoded.keys()) {
      if (this._decodedBytes <= maxDecodedBytes) break;
      this._drop(oldest);
    }
  }

  private _drop(key: string): void {
    const picture = this._decoded.get(key);
    if (!picture) return;
    this._decoded.delete(key);
    this._decodedBytes -= picture.bytes;
    picture.release();
  }

  private _evict(url: string, width: number | undefined): void {
    for (const key of new Set([...this._decoded.keys(), ...this._decodings.keys()])) {
      if (width === undefined ? !key.endsWith(`\n${url}`) : key !== keyOf(url, width)) continue;
      this._drop(key);
      this._decodings.delete(key);
    }
  }
}

/** One picture, to be had in any width. Every handle that it gives is the caller's to release. */
export interface PublicImageProvider {
  readonly url: string;
  /** The picture when it is decoded already, for drawing without a blank frame. */
  available(width?: number): DecodedPicture | undefined;
  /** Decoded at most `width` pixels wide; never enlarged. */
  load(width?: number, options?: ImageLoadOptions): Promise<DecodedPicture>;
  /** Forgets the picture decoded at this width, or at all widths; the next `load` asks anew. */
  evict(width?: number): void;
}

function keyOf(url: string, width: number | undefined): string {
  return `${width ?? ''}\n${url}`;
}

interface Caller extends ImageLoadOptions {
  resolve(picture: DecodedPicture): void;
  reject(error: unknown): void;
}

/** One decoding and everybody who waits for it. */
class Decoding {
  private readonly _url: string;
  private readonly _callers = new Set<Caller>();

  constructor(url: string) {
    this._url = url;
  }

  get wanted(): boolean {
    return this._callers.size > 0;
  }

  join(options: ImageLoadOptions): Promise<DecodedPicture> {
    return new Promise((resolve, reject) => {
      const caller = { ...options, resolve, reject };
      this._callers.add(caller);
      const leave = () => {
        this._callers.delete(caller);
        reject(new ConnectionError('The picture is no longer wanted', { url: this._url, aborted: true }));
      };
      if (options.signal?.aborted) leave();
      else options.signal?.addEventListener('abort', leave, { once: true });
    });
  }

  finish(picture: DecodedPicture): void {
    for (const caller of this._callers) caller.resolve(picture.clone());
    this._callers.clear();
  }

  fail(error: unknown): void {
    for (const caller of this._callers) caller.reject(error);
    this._callers.clear();
  }
}
