/** What a gallery may ask of the view that shows one of its photos. */
export interface GalleryImage {
  /** It failed, and is not being asked for at this moment. */
  readonly canRetry: boolean;
  /** Asks once more, also after a refusal that is final. */
  retryNow(): void;
  /** In pixels, as decoded; nothing while nothing is drawn. */
  readonly rasterSize: { readonly width: number; readonly height: number } | undefined;
}

/** A handle on one of a gallery's photos, whichever view shows it at the moment. */
export class GalleryImageHandle {
  private _image: GalleryImage | undefined;

  get canRetry(): boolean {
    return this._image?.canRetry ?? false;
  }

  get rasterSize(): GalleryImage['rasterSize'] {
    return this._image?.rasterSize;
  }

  retry(): void {
    if (this.canRetry) this._image?.retryNow();
  }

  attach(image: GalleryImage): void {
    this._image = image;
  }

  /** Unless another view has taken over. */
  detach(image: GalleryImage): void {
    if (this._image === image) this._image = undefined;
  }
}
