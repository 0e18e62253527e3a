/** Pixels that stay in memory until they are closed; an `ImageBitmap` is one. */
export interface PictureSource {
  readonly width: number;
  readonly height: number;
  close(): void;
}

interface Shared {
  readonly source: PictureSource;
  handles: number;
}

/**
 * Reference-counted handle on a decoded picture, which several views and caches can share. Whoever holds one releases
 * it once; the pixels go with the last.
 */
export class DecodedPicture {
  private readonly _shared: Shared;
  private _released = false;

  private constructor(shared: Shared) {
    this._shared = shared;
    shared.handles++;
  }

  /** The first handle on a picture, which takes it over. */
  static of(source: PictureSource): DecodedPicture {
    return new DecodedPicture({ source, handles: 0 });
  }

  /** This handle holds the picture no longer. */
  get released(): boolean {
    return this._released;
  }

  get width(): number {
    return this._shared.source.width;
  }

  get height(): number {
    return this._shared.source.height;
  }

  /** What the picture takes in memory. */
  get bytes(): number {
    return this.width * this.height * 4;
  }

  /** The pixels, to be drawn while this handle is held. */
  get source(): PictureSource {
    return this._shared.source;
  }

  clone(): DecodedPicture {
    if (this._released) throw new Error('This picture was released');
    return new DecodedPicture(this._shared);
  }

  /** True when both handles hold the same pixels. */
  sharesWith(other: DecodedPicture | undefined): boolean {
    return this._shared === other?._shared;
  }

  release(): void {
    if (this._released) return;
    this._released = true;
    if (--this._shared.handles === 0) this._shared.source.close();
  }
}
