import { buildSettings } from '../../base/build-settings.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { Uri } from '../../base/uri.ts';
import type { DecodedPicture } from './decoded-picture.ts';

const maxEntries = 24;
const maxBytes = 16_777_216;
const managedRaster =
  /^(\/(?:public-media\/)?zv-(?:sku|product)-media\/[0-9]{1,12}\/[a-f0-9]{64}\/[123]\/)(150|240|300|600|1200)\.(?:webp|jpg)$/;
const publicHosts: readonly string[] = [
  buildSettings.storeHost,
  buildSettings.webAppHost,
  buildSettings.mediaHost,
];

interface Entry {
  readonly picture: DecodedPicture;
  readonly photo: string;
}

/** Cache of the pictures decoded last: another size of the same photo can stand in while the wanted one loads. */
export class PublicImagePreviews extends ChangeNotifier {
  private readonly _entries = new Map<string, Entry>();
  private _bytes = 0;

  /** The width of a rendition that the shop's media hosts serve; nothing for any other address. */
  static managedWidth(url: string): number | undefined {
    const uri = Uri.parse(url);
    const isManaged =
      uri?.scheme === 'https' &&
      uri.port === 443 &&
      uri.userInfo === undefined &&
      uri.query === undefined &&
      publicHosts.includes(uri.host);
    const width = isManaged ? managedRaster.exec(uri.path)?.[2] : undefined;
    return width === undefined ? undefined : Number(width);
  }

  /** Takes the picture over. */
  remember(url: string, picture: DecodedPicture): void {
    if (picture.bytes > maxBytes) {
      picture.release();
      return;
    }
    const key = `${url}\n${picture.width}x${picture.height}`;
    this._drop(key);
    this._entries.set(key, { picture, photo: photoOf(url) });
    this._bytes += picture.bytes;
    for (const oldest of this._entries.keys()) {
      if (this._bytes <= maxBytes && this._entries.size <= maxEntries) break;
      this._drop(oldest);
    }
    this.notifyListeners();
  }

  /** A new handle on the picture of one of these photos whose width comes nearest; the wider of two equals. */
  nearest(urls: readonly string[], width: number): DecodedPicture | undefined {
    const photos = new Set(urls.map(photoOf));
    let best: DecodedPicture | undefined;
    for (const { picture, photo } of this._entries.values()) {
      if (!photos.has(photo)) continue;
      const gain = best ? Math.abs(best.width - width) - Math.abs(picture.width - width) : 1;
      if (gain > 0 || (gain === 0 && best && picture.width > best.width)) best = picture;
    }
    return best?.clone();
  }

  private _drop(key: string): void {
    const entry = this._entries.get(key);
    if (!entry) return;
    this._entries.delete(key);
    this._bytes -= entry.picture.bytes;
    entry.picture.release();
  }
}

/** One text for all sizes of a managed photo; any other address is a photo of its own. */
function photoOf(url: string): string {
  const uri = Uri.parse(url);
  if (!uri?.hasAuthority || uri.userInfo !== undefined) return url;
  const photo = managedRaster.exec(uri.path)?.[1];
  return photo === undefined ? url : `${uri.scheme}://${uri.host}:${uri.port}${photo}`;
}
