import { notAvailable } from '../../base/not-available.ts';
import type { PublicImages } from '../../data/images/public-images.ts';
import type { Brightness } from '../../design/theme/theme.ts';
import type { GalleryPhotoTarget } from '../../domain/gallery-photo-target.ts';
import type { Product } from '../../domain/product.ts';
import type { Channels, Device } from '../../platform/platform.ts';

/** Makes a picture of a product to be kept or shared: its photo, its price, and the code that leads to it. */
export class GalleryCardExport {
  private readonly _channels: Pick<Channels, 'invoke'>;
  private readonly _device: Pick<Device, 'share'>;

  constructor({
    channels,
    device,
  }: {
    images: Pick<PublicImages, 'publicImageProvider'>;
    channels: Pick<Channels, 'invoke'>;
    device: Pick<Device, 'share'>;
  }) {
    this._channels = channels;
    this._device = device;
  }

  /** A name that no other card has. */
  static filename(productId: number): string {
    const microseconds = Math.round((performance.timeOrigin + performance.now()) * 1000);
    return `zelvora-${productId}-${microseconds}.png`;
  }

  /** The card as a PNG of 1080 × 1200 pixels. */
  async render(_product: Product, _target: GalleryPhotoTarget, _brightness: Brightness): Promise<Uint8Array> {
    throw notAvailable('the share card');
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
}
