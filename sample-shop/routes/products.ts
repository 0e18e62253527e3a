/*
 * Serves the catalog for reading. The handlers find products in the shop's catalog, leave the JSON
 * to the catalog modules and send it through one helper that handles entity tags. Listings,
 * categories and product details come from the same builders under the app's prefix and the store
 * path. An id may name a family or one of its models; the models route alone accepts only a
 * family.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { categoryList, listingPage, modelsPage } from '../catalog/catalog-pages.ts';
import { captureId, hexDigest, photosOf } from '../catalog/photos.ts';
import { pinoutOf } from '../catalog/pinout.ts';
import { modelDetail, productDetail } from '../catalog/product-json.ts';
import { type Answer, refusal } from '../http/answer.ts';
import type { Handler } from '../http/router.ts';
import type { ShopRequest } from '../http/shop-request.ts';
import { taggedJson } from '../http/tagged.ts';
import type { Shop } from '../shop.ts';

const store = '/wp-json/wc/store/v1/products';

/** Listings, products with their models, categories, and the documents beside a product. */
export function productRoutes(shop: Shop): void {
  const { catalog, router } = shop;
  shop.switches.declare({
    filters_unavailable: 'A filtered listing is refused with 422',
    photo_filter_partial: 'The photo filter says that it does not know every product yet',
  });
  shop.offer(() => ({
    capabilities: {
      catalog: true,
      product_models: true,
      catalog_filters: {
        has_pinout: true,
        has_description: true,
        has_models: true,
        min_price: true,
        max_price: true,
      },
    },
  }));

  // Passes on the client's If-None-Match, so a client that already holds the same content gets a
  // 304 with no body.
  const tagged = (request: ShopRequest, value: JsonObject | JsonObject[]): Answer =>
    taggedJson(request.header('if-none-match'), value);

  router.api('GET', '/products', (request) => {
    const page = listingPage(shop, request.query);
    // The switch is consulted only when filters were applied, so a plain listing never takes it.
    if (page.applied_filters && shop.switches.take('filters_unavailable'))
      return refusal(422, 'filters_unavailable');
    return tagged(request, page);
  });
  // This path returns the bare array of items, without the pagination, revision and applied
  // filters around it.
  router.add('GET', store, (request) =>
    tagged(request, listingPage(shop, request.query).items as JsonObject[]),
  );

  const categories: Handler = (request) => tagged(request, categoryList(shop));
  router.api('GET', '/categories', categories);
  router.add('GET', `${store}/categories`, categories);

  const product: Handler = (request) => {
    const id = request.id();
    const found = catalog.product(id);
    // Counted by family, so a model shows the same number as the family it belongs to.
    const feedback = (family: number) => ({
      content_feedback: { unique_request_count: shop.contentRequests.count(family) },
    });
    const now = shop.clock.now();
    if (found) return tagged(request, { ...productDetail(catalog, found, now), ...feedback(id) });
    const owner = catalog.models.get(id);
    // Knowing the model is not enough: if the catalog does not return its family as a product, the
    // model is answered with 404 too.
    if (!owner || !catalog.product(owner.family.id)) return refusal(404, 'product_not_found');
    const { family, model } = owner;
    return tagged(request, { ...modelDetail(catalog, family, model, now), ...feedback(family.id) });
  };
  router.api('GET', '/products/:id', product);
  router.add('GET', `${store}/:id`, product);

  router.api('GET', '/products/:id/models', (request) => {
    const found = catalog.product(request.id());
    if (!found) return refusal(404, 'product_not_found');
    const revision = request.query.get('revision');
    // A client that collects several pages sends the revision of the first, and gets 409 instead
    // of a mixture of two catalogs. Without the parameter nothing is compared.
    if (revision !== null && revision !== catalog.revision) return refusal(409, 'catalog_revision_changed');
    const page = Number(request.query.get('page') ?? 1);
    if (!Number.isSafeInteger(page) || page < 1) return refusal(400, 'invalid_page');
    return tagged(request, modelsPage(shop, found, page));
  });

  router.add('GET', '/wp-json/zelvora/v1/products/:id/pinout', (request) => {
    const id = request.id();
    // The family is looked up for either kind of id, but the requested id is passed along, so that
    // a model can be told from its family.
    const owner = catalog.product(id) ?? catalog.models.get(id)?.family;
    const pinout = owner && pinoutOf(owner, id);
    return pinout ? tagged(request, pinout) : refusal(404, 'pinout_not_found');
  });

  router.api('GET', '/products/:id/photo-preparation', (request) => {
    const id = request.id();
    if (!catalog.product(id) && !catalog.models.has(id)) return refusal(404, 'product_not_found');
    return tagged(request, { preparation: photoPreparation(shop, id) });
  });
}

/** Which photos of a product are still on their way. */
function photoPreparation(shop: Shop, id: number): JsonObject {
  const product = shop.catalog.product(id);
  // Only the example product has photos waiting, namely all but its first. With three photos, the
  // second is "processing" and the third "queued". A model's id finds no product here and gives an
  // idle state with an empty list.
  const waiting = product && id === shop.catalog.examples.preparingPhoto ? photosOf(product).slice(1) : [];
  const photos = waiting.map((photo, place) => ({
    photo_id: captureId(photo),
    source_revision: photo.revision,
    state: place === 0 ? 'processing' : 'queued',
  }));
  // The revision is derived from the id and the photo list, so it stays the same as long as both
  // do.
  return {
    schema: 'zelvora.product-photo-preparation',
    owner: { woocommerce_id: id },
    freshness: 'current',
    state: photos.length > 0 ? 'active' : 'idle',
    revision: hexDigest('preparation', id, JSON.stringify(photos)),
    photos,
  };
}
