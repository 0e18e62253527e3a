import type { PublicImages } from './public-images.ts';

/** Opens the pictures that will be wanted next, so that what shows them is drawn once, with its picture. */
export class PicturesAhead {
  private readonly _images: Pick<PublicImages, 'publicImageProvider'>;
  private readonly _width: number;
  private readonly _wanted = new Map<string, AbortController>();

  /** They are opened as `width` pixels, in which they will be asked for. */
  constructor(images: Pick<PublicImages, 'publicImageProvider'>, width: number) {
    this._images = images;
    this._width = width;
  }

  /** These are next; those before them that have not been loaded yet are wanted no longer. */
  want(urls: readonly string[]): void {
    for (const [url, request] of this._wanted) {
      if (urls.includes(url)) continue;
      request.abort();
      this._wanted.delete(url);
    }
    for (const url of urls) {
      if (this._wanted.has(url)) continue;
      const request = new AbortController();
      this._wanted.set(url, request);
      this._images
        .publicImageProvider(url)
        .load(this._width, { signal: request.signal })
        .then(
          (picture) => picture.release(),
          () => undefined, // whoever shows the picture asks again and tells the shopper
        );
    }
  }
}
