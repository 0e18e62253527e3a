import { Uri } from '../../../base/uri.ts';
import { PublicImagePreviews } from '../../../data/images/public-image-previews.ts';

const widest = 1800;
const narrowest = 64;

/** Where a photo comes from, and how many pixels of it are wanted. */
export interface ImageAddresses {
  readonly preview: string | undefined;
  /** Another picture than the preview. */
  readonly full: string | undefined;
  /** Pixels to which the full picture is decoded. */
  readonly fullWidth: number;
  /** Every address of the photo. */
  readonly sources: readonly string[];
  /** Pixels that the view is wide. */
  readonly boxWidth: number;
}

export function imageAddresses(photo: {
  readonly url: string | undefined;
  readonly fullUrl: string | undefined;
  readonly extraUrls: readonly string[];
  /** Of the view, in points. */
  readonly width: number | undefined;
  readonly pixelRatio: number;
  /** In a gallery a rendition of a known width is decoded whole, to be looked at closely. */
  readonly gallery: boolean;
}): ImageAddresses {
  const { url, fullUrl, extraUrls, width = 360, pixelRatio, gallery } = photo;
  const preview = isPictureAddress(url) ? url : undefined;
  const full = fullUrl !== url && isPictureAddress(fullUrl) ? fullUrl : undefined;
  const boxWidth = Math.round(width * pixelRatio);
  const announced = gallery && full !== undefined ? PublicImagePreviews.managedWidth(full) : undefined;
  return {
    preview,
    full,
    fullWidth: announced ?? Math.min(widest, Math.max(narrowest, boxWidth)),
    sources: [url, fullUrl, ...extraUrls].filter((address) => address !== undefined),
    boxWidth,
  };
}

export function isPictureAddress(url: string | undefined): url is string {
  const uri = url === undefined || url.trim() === '' ? undefined : Uri.parse(url);
  return uri?.hasAuthority === true && (uri.scheme === 'https' || uri.scheme === 'http');
}
