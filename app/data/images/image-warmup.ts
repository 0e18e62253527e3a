import { Uri } from '../../base/uri.ts';
import type { PublicImages } from './public-images.ts';

const maxAddresses = 48;
const maxLoads = 4;
const thumbnailWidth = 480;

/** Prefetches thumbnails in the background, a few at a time and never before a frame was drawn. */
export class ImageWarmup {
  private readonly _images: Pick<PublicImages, 'publicImageProvider'>;
  private readonly _isMounted: () => boolean;
  private readonly _afterFrame: (action: () => void) => void;
  private readonly _queue: string[] = [];
  private readonly _seen = new Set<string>();
  private _inFlight = 0;
  private _scheduled = false;
  private _disposed = false;

  /** `isMounted` tells whether the view that wants the pictures is on the screen; `afterFrame` waits for the next frame. */
  constructor(
    images: Pick<PublicImages, 'publicImageProvider'>,
    isMounted: () => boolean,
    afterFrame: (action: () => void) => void,
  ) {
    this._images = images;
    this._isMounted = isMounted;
    this._afterFrame = afterFrame;
  }

  enqueue(urls: Iterable<string>): void {
    if (this._disposed) return;
    for (const url of urls) {
      if (this._seen.size >= maxAddresses) break;
      const uri = Uri.parse(url);
      if (uri?.scheme !== 'https' || !uri.host || uri.userInfo !== undefined || this._seen.has(url)) continue;
      this._seen.add(url);
      this._queue.push(url);
    }
    if (this._scheduled || this._queue.length === 0) return;
    this._scheduled = true;
    this._afterFrame(() => {
      this._scheduled = false;
      this._drain();
    });
  }

  dispose(): void {
    this._disposed = true;
    this._queue.length = 0;
  }

  private _drain(): void {
    while (!this._disposed && this._isMounted() && this._inFlight < maxLoads) {
      const url = this._queue.shift();
      if (url === undefined) return;
      this._inFlight++;
      void this._load(url);
    }
  }

  private async _load(url: string): Promise<void> {
    try {
      const picture = await this._images.publicImageProvider(url).load(thumbnailWidth);
      picture.release();
    } catch {
      // The card that shows the photo asks again and tells the shopper.
    }
    this._inFlight--;
    this._drain();
  }
}
