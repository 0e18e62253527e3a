import { type Clock, systemClock } from '../../base/clock.ts';
import { StateError } from '../../base/errors.ts';
import { within } from '../../base/time-limit.ts';
import type { DecodedPicture } from '../../data/images/decoded-picture.ts';
import { OpenedPicture } from '../../data/images/open-picture.ts';
import type { PublicImages } from '../../data/images/public-images.ts';
import type { Brightness } from '../../design/theme/theme.ts';
import type { GalleryPhotoTarget } from '../../domain/gallery-photo-target.ts';
import type { Product } from '../../domain/product.ts';
import type { Channels, Device } from '../../platform/platform.ts';

/** Enough for its place on the card. */
const photoWidth = 1200;
const photoLimitMs = 30_000;

/** When the last card was named, in microseconds. */
let lastNamed = 0;

/** Makes a picture of a product to be kept or shared: its photo, its price, and the code that leads to it. */
export class GalleryCardExport {
  private readonly _channels: Pick<Channels, 'invoke'>;
  private readonly _device: Pick<Device, 'share'>;
  private readonly _images: Pick<PublicImages, 'publicImageProvider'>;
  private readonly _clock: Clock;

  constructor({
    channels,
    device,
    images,
    clock = systemClock,
  }: {
    images: Pick<PublicImages, 'publicImageProvider'>;
    channels: Pick<Channels, 'invoke'>;
    device: Pick<Device, 'share'>;
    clock?: Clock;
  }) {
    this._images = images;
    this._clock = clock;
    this._channels = channels;
    this._device = device;
  }

  /** A name that no other card has. */
  static filename(productId: number): string {
    const now = Math.round((performance.timeOrigin + performance.now()) * 1000);
    lastNamed = Math.max(now, lastNamed + 1); // the clock stands still for many microseconds
    return `zelvora-${productId}-${lastNamed}.png`;
  }

  /** The card as a PNG of 1080 × 1200 pixels. Fails for a photo of another product, and without the photo. */
  async render(product: Product, target: GalleryPhotoTarget, brightness: Brightness): Promise<Uint8Array> {
    if (product.id !== target.productId || !product.isPublicCatalogItem)
      throw new StateError('The selected photo has no matching public product.');
    const photo = await this._photo(target);
    try {
      const { renderGalleryCard } = await import('./gallery-card.ts');
      const { source, width, height } = photo;
      const image = source instanceof OpenedPicture ? source.image : (source as ImageBitmap);
      return await renderGalleryCard(product, { image, width, height }, brightness);
    } finally {
      photo.release();
    }
  }

  /** Puts the card among the phone's pictures: the name of the folder, or nothing when it was not written. */
  async save(bytes: Uint8Array, name: string): Promise<string | undefined> {
    const folder = await this._channels.invoke('zelvora/platform', 'saveGalleryCard', { name, bytes });
    return typeof folder === 'string' ? folder : undefined;
  }

  /** Hands the card to the share sheet; true when it was shared. */
  share(bytes: Uint8Array, name: string, title: string): Promise<boolean> {
    return this._device.share({ subject: title, file: { name, mimeType: 'image/png', bytes } });
  }

  private async _photo({ source }: GalleryPhotoTarget): Promise<DecodedPicture> {
    const giveUp = new AbortController();
    const photo = this._images
      .publicImageProvider(source.toString())
      .load(photoWidth, { signal: giveUp.signal });
    try {
      return await within(this._clock, photoLimitMs, photo, 'The photo of the card did not come');
    } catch (error) {
      giveUp.abort();
      // One that comes nevertheless is held by nobody.
      photo.then(
        (late) => late.release(),
        () => undefined,
      );
      throw error;
    }
  }
}
