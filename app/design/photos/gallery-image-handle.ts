/** What a gallery may ask of the view that shows one of its photos. */
export interface GalleryImage {
  readonly canRetry: boolean;
  retryNow(): void;
  /** In pixels, as decoded; nothing while nothing is drawn. */
  readonly rasterSize: { readonly width: number; readonly height: number } | undefined;
}

/** A gallery's hold on one of its photos, whichever view shows it at the moment. */
export class GalleryImageHandle implements GalleryImage {
  private _image: GalleryImage | undefined;

  get canRetry(): boolean {
    return this._image?.canRetry ?? false;
  }

  get rasterSize(): GalleryImage['rasterSize'] {
    return this._image?.rasterSize;
  }

  /** Asks for a photo that failed once more, also after a refusal that is final. */
  readonly retryNow = (): void => {
    if (this.canRetry) this._image?.retryNow();
  };

  attach(image: GalleryImage): void {
    this._image = image;
  }

  /** Unless another view has taken over. */
  detach(image: GalleryImage): void {
    if (this._image === image) this._image = undefined;
  }
}
