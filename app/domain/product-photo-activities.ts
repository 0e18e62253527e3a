import { isDigest } from '../base/digest.ts';
import { isJsonObject, objectMap } from '../base/json.ts';
import { captureIdShape } from './product-image.ts';
import { ProductPhotoStage } from './product-photo-stage.ts';

export interface PhotoActivity {
  /** Revision of the photo that is being prepared. */
  readonly sourceRevision: string;
  readonly stage: ProductPhotoStage;
}

/** What the shop is doing with a product's new photos, by capture id. */
export type PhotoActivities = ReadonlyMap<string, PhotoActivity>;

const mostRows = 256;

/** The rows of a product's preparation document; nothing when it is stale, damaged or about another product. */
export function currentProductPhotoActivities(
  preparation: unknown,
  productId: number,
): PhotoActivities | undefined {
  const document = objectMap(preparation);
  const current =
    document.schema === 'zelvora.product-photo-preparation' &&
    objectMap(document.owner).woocommerce_id === productId &&
    document.freshness === 'current' &&
    document.state !== 'unknown' &&
    isDigest(document.revision);
  return current ? productPhotoActivityRows(document.photos) : undefined;
}

/** Reads preparation rows all or nothing: one bad row means that none can be trusted. */
export function productPhotoActivityRows(rows: unknown): PhotoActivities | undefined {
  if (!Array.isArray(rows) || rows.length > mostRows) return undefined;
  const activities = new Map<string, PhotoActivity>();
  for (const row of rows) {
    if (!isJsonObject(row)) return undefined;
    const { photo_id: photoId, source_revision: sourceRevision } = row;
    const stage = ProductPhotoStage.read(row.state, row.failed_stage);
    if (typeof photoId !== 'string' || !captureIdShape.test(photoId) || activities.has(photoId))
      return undefined;
    if (!isDigest(sourceRevision) || !stage) return undefined;
    activities.set(photoId, { sourceRevision, stage });
  }
  return activities;
}
