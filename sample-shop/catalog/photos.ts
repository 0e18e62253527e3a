import { createHash } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject } from '../../app/base/json.ts';
import type { PhotoSlot, ShopModel, ShopProduct } from './shop-product.ts';

/** One photo of a product or model: which side it shows, and under which address it lies. */
export interface Photo {
  /** The product or model that was photographed. */
  readonly owner: number;
  readonly ownerSku: string;
  readonly look: string;
  /** 1: from above, 2: on the measuring grid, 3: close. */
  readonly slot: PhotoSlot;
  /** Names this very photo; a new photo has another one. */
  readonly revision: string;
  readonly road: ShopProduct['photoRoad'];
  /** Upload file name; only of uploads. */
  readonly file: string;
}

export const photoWidths = [150, 240, 300, 600, 1200] as const;
export type PhotoWidth = (typeof photoWidths)[number];

export function hexDigest(...words: readonly (string | number)[]): string {
  return createHash('sha256').update(words.join('/')).digest('hex');
}

const slots: readonly PhotoSlot[] = [1, 2, 3];

/** The photos of a product, or of one of its models (which then may have none of its own), as its gallery shows them. */
export function photosOf(family: ShopProduct, model?: ShopModel): Photo[] {
  return arrangedSlots(family, model, 'gallery').map((slot) => photoAt(slot, family, model));
}

/** The photo that stands for a product in lists. */
export function cardPhotoOf(family: ShopProduct, model?: ShopModel): Photo | undefined {
  const [slot] = arrangedSlots(family, model, 'card');
  return slot && photoAt(slot, family, model);
}

/** Photos that are taken and lie in the shop's vault: only its own people see them, until they choose one. */
export function vaultPhotosOf(family: ShopProduct, model?: ShopModel): Photo[] {
  const { photoCount } = model ?? family;
  if (photoCount === 0 || (!model && family.photoRoad !== 'product')) return [];
  return slots.slice(photoCount).map((slot) => photoAt(slot, family, model));
}

function arrangedSlots(
  family: ShopProduct,
  model: ShopModel | undefined,
  role: 'gallery' | 'card',
): PhotoSlot[] {
  const { photoCount, photoRoles } = model ?? family;
  const taken = slots.slice(0, photoCount);
  if (!photoRoles) return taken;
  const { default: first, order } = photoRoles[role];
  return [...new Set([...(first ? [first] : []), ...order, ...taken])];
}

function photoAt(slot: PhotoSlot, family: ShopProduct, model: ShopModel | undefined): Photo {
  const source = model ?? family;
  const look = model ? model.model.look : family.article.look;
  return {
    owner: source.id,
    ownerSku: source.sku,
    look,
    slot,
    revision: hexDigest('photo', source.sku, look, slot, source.photoRevision),
    road: model ? 'product' : family.photoRoad,
    file: `${family.slug}-${slot}.jpg`,
  };
}

/** The suffix of an upload's thumbnail, before the file's ending. */
export const smallCopy = '-300x300';

/** The address of a photo in one width. Uploads lie there as they came, with one small copy. */
export function photoAddress(photo: Photo, width: PhotoWidth): string {
  const media = `https://${buildSettings.mediaHost}`;
  const name = `${photo.revision}/${photo.slot}/${width}.webp`;
  if (photo.road === 'upload') {
    const file = width > 300 ? photo.file : photo.file.replace('.jpg', `${smallCopy}.jpg`);
    return `${media}/2024/05/${file}`;
  }
  if (photo.road === 'sku') return `${media}/zv-sku-media/${photo.ownerSku}/${name}`;
  return `${media}/zv-product-media/${photo.owner}/${name}`;
}

/** The key under which a gallery shares a photo. */
export function viewerPhotoKey(photo: Photo): string {
  if (photo.road === 'upload') return `upload/2024/05/${photo.file}`;
  return `${photo.owner}/${photo.slot}/${photo.revision}`;
}

/** What a card needs of a photo. */
export function cardPhotoJson(photo: Photo): JsonObject {
  return {
    src: photoAddress(photo, 1200),
    thumbnail: photoAddress(photo, 300),
    revision: photo.revision,
    background: background(photo),
    source_product_id: photo.owner,
  };
}

/** Everything about a photo, for the gallery. */
export function photoJson(photo: Photo, name: string): JsonObject {
  const rendition = (width: PhotoWidth) => ({ url: photoAddress(photo, width), revision: photo.revision });
  return {
    ...cardPhotoJson(photo),
    alt: photo.slot === 1 ? name : `${name}، تصویر ${photo.slot === 2 ? 'دوم' : 'سوم'}`,
    slot: photo.slot,
    source_sku: photo.ownerSku,
    viewer_photo_key: viewerPhotoKey(photo),
    file_identity: { photo_id: captureId(photo) },
    ...(isBoard(photo.look) && photo.slot < 3
      ? { orientation_caption: photo.slot === 1 ? 'نمای روی برد' : 'نمای زیر برد' }
      : {}),
    ...(photo.road === 'upload'
      ? {}
      : {
          renditions: {
            card: rendition(300),
            strip: rendition(150),
            fallback: rendition(600),
            full: rendition(1200),
          },
        }),
  };
}

/** The id of a photo as it was taken, which stays when only its renditions are made anew. */
export function captureId(photo: Photo): string {
  return hexDigest('capture', photo.ownerSku, photo.slot).slice(0, 24);
}

export function background(photo: Photo): 'white' | 'grid' {
  return photo.slot === 2 ? 'grid' : 'white';
}

function isBoard(look: string): boolean {
  return look.startsWith('pcb ');
}
