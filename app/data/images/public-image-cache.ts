import { type Clock, delay, systemClock } from '../../base/clock.ts';
import { ConnectionError } from '../../base/errors.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import type { Platform } from '../../platform/platform.ts';
import { collect } from '../response-body.ts';
import { freshUntil } from './fresh-until.ts';
import { ImageFileStore, type StoredImage } from './image-file-store.ts';
import { type ImageFileAnswer, PublicImageFileService } from './public-image-file-service.ts';
import { PublicImageTransfers } from './public-image-transfers.ts';

const maxDownloads = 10;
const maxImageBytes = 33_554_432;

/** Who waits for a picture. Once nobody does, a download that has not begun is given up. */
export interface ImageCaller {
  readonly wanted: boolean;
}

interface Download {
  readonly callers: Set<ImageCaller>;
  readonly result: Promise<Uint8Array>;
}

/**
 * Cache of public pictures, stale while revalidate: one on the disk shows at once however old it is, and is renewed in
 * the background. Downloads ten at a time at most.
 */
export class PublicImageCache {
  private readonly _clock: Clock;
  private readonly _store: ImageFileStore;
  private readonly _service: PublicImageFileService;
  /** Renewals tell nobody how they get on: the picture is on the screen already. */
  private readonly _renewals: PublicImageFileService;
  private readonly _downloads = new Map<string, Download>();
  private readonly _renewing = new Set<string>();
  /** One at a time: after a week away every picture is due, and the places belong to those not seen yet. */
  private readonly _renewalTurns = new SerialChain();
  private readonly _waiting: (() => void)[] = [];
  private _running = 0;

  constructor(
    platform: Pick<Platform, 'http' | 'files'>,
    transfers: PublicImageTransfers,
    clock: Clock = systemClock,
  ) {
    this._clock = clock;
    this._store = new ImageFileStore(platform.files, clock);
    // The shop may need a minute to prepare a picture. Others are loaded in its place meanwhile.
    const wait = async (ms: number) => {
      this._leave();
      await delay(clock, ms);
      await this._enter();
    };
    this._service = new PublicImageFileService(platform.http, transfers, clock, async (ms, url) => {
      await wait(ms);
      this._mustBeWanted(url);
    });
    this._renewals = new PublicImageFileService(platform.http, new PublicImageTransfers(clock), clock, wait);
  }

  /** Several callers of one address share its download. */
  load(url: string, caller: ImageCaller): Promise<Uint8Array> {
    let download = this._downloads.get(url);
    if (!download) {
      const callers = new Set<ImageCaller>();
      const begun: Download = {
        callers,
        result: this._load(url).finally(() => {
          if (this._downloads.get(url) === begun) this._downloads.delete(url);
        }),
      };
      this._downloads.set(url, begun);
      download = begun;
    }
    download.callers.add(caller);
    return download.result;
  }

  /** Forgets a stored picture, for one that turned out to be broken. */
  remove(url: string): Promise<void> {
    return this._store.remove(url);
  }

  private async _load(url: string): Promise<Uint8Array> {
    const stored = await this._store.read(url);
    if (stored) {
      if (stored.validUntil <= this._clock.now()) void this._renew(url);
      return stored.bytes;
    }
    return this._inTurn(async () => {
      this._mustBeWanted(url);
      const answer = await this._service.get(url);
      const bytes = await collect(answer.body, maxImageBytes);
      this._keep(url, answer, bytes);
      return bytes;
    });
  }

  private _mustBeWanted(url: string): void {
    const callers = this._downloads.get(url)?.callers ?? [];
    if ([...callers].some((caller) => caller.wanted)) return;
    this._downloads.delete(url); // at once, so that nobody joins what has ended
    throw new ConnectionError('The picture is no longer wanted', { url, aborted: true });
  }

  private async _renew(url: string): Promise<void> {
    if (this._renewing.has(url)) return;
    this._renewing.add(url);
    try {
      await this._renewalTurns.run(() => this._inTurn(() => this._askWhetherChanged(url)));
    } catch {
      // The stored picture stays until the shop can be asked.
    } finally {
      this._renewing.delete(url);
    }
  }

  private async _askWhetherChanged(url: string): Promise<void> {
    const stored = await this._store.read(url);
    if (!stored) return;
    const headers: Record<string, string> = {};
    if (stored.etag) headers['If-None-Match'] = stored.etag;
    if (stored.lastModified) headers['If-Modified-Since'] = stored.lastModified;
    const answer = await this._renewals.get(url, headers);
    const bytes = await collect(answer.body, maxImageBytes);
    this._keep(url, answer, answer.status === 304 ? stored.bytes : bytes, stored);
  }

  private _keep(url: string, answer: ImageFileAnswer, bytes: Uint8Array, old?: StoredImage): void {
    const { headers, status, receivedAt } = answer;
    const validUntil = freshUntil(headers, receivedAt);
    if (status === 206 || validUntil === undefined) return;
    this._store.write(url, {
      bytes,
      validUntil,
      etag: headers.get('etag') ?? old?.etag,
      lastModified: headers.get('last-modified') ?? old?.lastModified,
    });
  }

  private async _inTurn<T>(work: () => Promise<T>): Promise<T> {
    await this._enter();
    try {
      return await work();
    } finally {
      this._leave();
    }
  }

  /** Takes one of the places for downloads, in the order of asking. */
  private async _enter(): Promise<void> {
    if (this._running >= maxDownloads) await new Promise<void>((resolve) => this._waiting.push(resolve));
    else this._running++;
  }

  private _leave(): void {
    // The place goes straight to the next in line.
    const next = this._waiting.shift();
    if (next) next();
    else this._running--;
  }
}
