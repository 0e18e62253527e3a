import { intValue, isInteger, objectMap, parseInteger, textForm } from '../base/json.ts';
import { type PhotoActivities, productPhotoActivityRows } from './product-photo-activities.ts';

/** What one live event says about the catalog: which products have changed, and in what. */
export interface CatalogChange {
  /** The changed products; nothing means all of them. */
  readonly productIds: ReadonlySet<number> | undefined;
  readonly deletedId: number | undefined;
  /** Listings and searches as a whole are out of date. */
  readonly catalogWide: boolean;
  /** The photos of the named products changed. */
  readonly media: boolean;
  /** Only when the shop tells how far it is with a product's new photos; nothing else changed then. */
  readonly photoActivity:
    | { readonly productId: number; readonly activities: PhotoActivities | undefined }
    | undefined;
}

const idKeys = ['product_id', 'object_id', 'parent_id', 'variation_id'];
const catalogWideEvents = ['search.invalidated', 'product.created', 'product.deleted'];

const full: CatalogChange = {
  productIds: undefined,
  deletedId: undefined,
  catalogWide: true,
  media: false,
  photoActivity: undefined,
};

export const CatalogChange = {
  /** Anything may have changed: prices everywhere, or events that were missed. */
  full,

  /** Reads an event. An event that names no product means all of them, so nothing stays out of date. */
  event(name: string, data: unknown): CatalogChange {
    const event = objectMap(data);
    if (name === 'media.preparation.changed') {
      const productId = isInteger(event.product_id) && event.product_id >= 1 ? event.product_id : 0;
      const activities = productPhotoActivityRows(event.photos);
      return {
        productIds: new Set(),
        deletedId: undefined,
        catalogWide: false,
        media: false,
        photoActivity: { productId, activities },
      };
    }
    if (name === 'currency.updated') return full;

    const listed = Array.isArray(event.product_ids) ? event.product_ids : [];
    const productIds = new Set(
      [...idKeys.map((key) => event[key]), ...listed]
        .map((value) => parseInteger(textForm(value)) ?? 0)
        .filter((id) => id > 0),
    );
    const objectId = intValue(event.object_id, intValue(event.product_id));
    return {
      productIds: productIds.size > 0 || name === 'search.invalidated' ? productIds : undefined,
      deletedId: name === 'product.deleted' && objectId > 0 ? objectId : undefined,
      catalogWide: catalogWideEvents.includes(name),
      media: name === 'product.media.updated',
      photoActivity: undefined,
    };
  },
};
