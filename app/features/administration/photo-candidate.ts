import { isDigest } from '../../base/digest.ts';
import { type JsonObject, objectMap } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import { isShopPhotoAddress } from '../../domain/gallery-photo-target.ts';
import { adminFailure } from './admin-failure.ts';
import type { PhotoOwner } from './photo-owner.ts';

/** The two places for which the photos of a product are chosen and arranged, always in this order. */
export const photoRoles = ['gallery', 'card'] as const;
export type PhotoRole = (typeof photoRoles)[number];

const backgrounds = ['white', 'grid', 'unknown'] as const;
const sources = ['directory', 'attachment', 'vault'] as const;

/** One of the photos among which the shop's people choose. */
export interface AdminPhoto {
  readonly id: string;
  readonly url: string;
  readonly background: (typeof backgrounds)[number];
  readonly source: (typeof sources)[number];
  readonly eligibleRoles: ReadonlySet<PhotoRole>;
  /** The key under which the gallery of the product page knows the photo. */
  readonly viewerPhotoKey: string | undefined;
}

const managed = /^\/zv-(product|sku)-media\/([0-9]+)\/[a-f0-9]{64}\/([123])\/[0-9]+\.webp$/;
const longestUrl = 4096;
const longestKey = 512;

/** Reads a photo in an answer of the shop; fails for one that can't be a photo of this product. */
export function parseAdminPhoto(value: unknown, owner: PhotoOwner): AdminPhoto {
  const photo = objectMap(value);
  const { id, url, eligible_roles: roles } = photo;
  const background = backgrounds.find((name) => name === photo.background);
  const source = sources.find((name) => name === photo.source);
  const viewerPhotoKey = photo.viewer_photo_key ?? undefined;
  const valid =
    typeof id === 'string' &&
    isDigest(id) &&
    typeof url === 'string' &&
    url.length <= longestUrl &&
    background !== undefined &&
    source !== undefined &&
    isRoleList(roles) &&
    (viewerPhotoKey === undefined ||
      (typeof viewerPhotoKey === 'string' &&
        viewerPhotoKey.length >= 1 &&
        viewerPhotoKey.length <= longestKey)) &&
    isPhotoAddress(url, source, owner, viewerPhotoKey);
  if (!valid) throw adminFailure(502);
  const eligibleRoles = new Set(photoRoles.filter((role) => roles.includes(role)));
  return { id, url, background, source, eligibleRoles, viewerPhotoKey };
}

function isRoleList(roles: JsonObject[string] | undefined): roles is PhotoRole[] {
  return (
    Array.isArray(roles) &&
    new Set(roles).size === roles.length &&
    roles.every((role) => photoRoles.some((name) => name === role))
  );
}

/** Whether a photo from this source can lie there, and be known to the gallery by this key. */
function isPhotoAddress(
  url: string,
  source: AdminPhoto['source'],
  owner: PhotoOwner,
  viewerPhotoKey: string | undefined,
): boolean {
  const uri = Uri.parse(url);
  if (!uri || !isShopPhotoAddress(uri)) return false;
  if (source === 'attachment') {
    return (
      /^\/(?:wp-content\/uploads\/|[0-9]{4}\/[0-9]{2}\/)/.test(uri.path) &&
      (uri.query === undefined || /^v=[a-f0-9]{64}$/.test(uri.query))
    );
  }
  const [, kind, holder, slot] = managed.exec(uri.path) ?? [];
  if (kind === undefined || uri.query !== undefined) return false;
  if (holder !== (kind === 'sku' ? owner.productCode : String(owner.productId))) return false;
  if (source === 'vault' && kind !== 'product') return false;
  if (viewerPhotoKey === undefined) return true;
  const [id, place, digest = '', ...more] = viewerPhotoKey.split('/');
  return id === String(owner.productId) && place === slot && isDigest(digest) && more.length === 0;
}
