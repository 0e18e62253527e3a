/*
 * Answers requests for pictures: product photos by the owner's id or SKU, and files at upload
 * addresses, which may be a category's picture, a banner or a product photo. Each route finds out
 * what its path means and then asks shop.pictures for a named picture, passing a function that
 * draws it. On the managed addresses troubled() comes in between and may answer with a refusal, an
 * outage or a wait. Pictures that are sent leave through picture(), which adds the common headers.
 */
import { categoryPicture } from '../catalog/catalog-pages.ts';
import { categories } from '../catalog/category-tree.ts';
import type { Photo, PhotoWidth } from '../catalog/photos.ts';
import { photosOf, photoWidths, smallCopy, vaultPhotosOf } from '../catalog/photos.ts';
import type { PhotoTrouble, ShopProduct } from '../catalog/shop-product.ts';
import { specialCase } from '../catalog/special-cases.ts';
import { type Answer, emptyAnswer, jsonAnswer, refusal } from '../http/answer.ts';
import { fileAnswer } from '../http/file-answer.ts';
import type { ShopHost, ShopRequest } from '../http/shop-request.ts';
import { bannerLayers, categoryLayers, photoLayers } from '../media/photo-svg.ts';
import { renderPicture } from '../media/render.ts';
import type { Shop } from '../shop.ts';
import { banners } from './home.ts';

/** The store answers for pictures as well, so that its own pages work without the media host's name. */
const hosts: readonly ShopHost[] = ['media', 'store'];
/**
 * Goes with pictures that are sent; troubled() sets the same two headers to their "generating"
 * values for a photo that is still awaited.
 */
const ready = { 'x-zelvora-media-state': 'ready', 'x-zelvora-media-event': 'preview.ready' };

/** Product photos in every width, categories' pictures and banners, all drawn when first asked for. */
export function mediaRoutes(shop: Shop): void {
  /** How often a slow picture has been asked for. */
  const asked = new Map<string, number>();

  const photo = async (
    request: ShopRequest,
    product: ShopProduct | undefined,
    found: Photo | undefined,
    width: PhotoWidth,
  ) => {
    if (!product || !found) return refusal(404, 'photo_not_found');
    // Comes before the picture is fetched, so that a troubled photo is not drawn. It also counts
    // requests for slow photos and must therefore run once per request.
    const trouble = troubled(request, product.photoTrouble, asked);
    if (trouble) return trouble;
    // The revision is part of the name, so a photo with a new revision is not answered with the
    // picture stored for the former one.
    const bytes = await shop.pictures.get(`${found.revision}-${width}.webp`, () =>
      renderPicture(photoLayers(found.look, product.article.part, found.slot), width),
    );
    return picture(request, bytes, 'image/webp');
  };

  // Makes the handler for one kind of owner. Only an id can also mean a model: the product is then
  // the model's family, while the photos are looked up with the model itself.
  const managed = (key: 'id' | 'sku') => (request: ShopRequest) => {
    const { owner = '', revision = '', slot = '', file = '' } = request.params;
    // The whole name must equal that of a known width, so "0150.webp" is not taken for 150 and
    // gets a 404.
    const width = photoWidths.find((known) => file === `${known}.webp`);
    const product =
      key === 'id' ? ownerById(shop, Number(owner)) : shop.catalog.list.find((known) => known.sku === owner);
    const model = key === 'id' ? shop.catalog.models.get(Number(owner))?.model : undefined;
    const found =
      product &&
      [...photosOf(product, model), ...vaultPhotosOf(product, model)].find(
        (known) => known.revision === revision && String(known.slot) === slot,
      );
    return width ? photo(request, product, found, width) : refusal(404, 'photo_not_found');
  };
  for (const prefix of ['', '/public-media']) {
    shop.router.add('GET', `${prefix}/zv-product-media/:owner/:revision/:slot/:file`, managed('id'), hosts);
    shop.router.add('GET', `${prefix}/zv-sku-media/:owner/:revision/:slot/:file`, managed('sku'), hosts);
  }

  // Categories are tried first, then banners, then product photos, and the first that fits
  // decides. Category pictures are WebP, the other two JPEG.
  const upload = async (request: ShopRequest) => {
    const file = request.params.file ?? '';
    const category = categories.find((known) => categoryPicture(known) === file);
    if (category) {
      const bytes = await shop.pictures.get(file, () => renderPicture(categoryLayers(category.look), 300));
      return picture(request, bytes, 'image/webp');
    }
    const banner = banners.find((known) => known.file === file);
    const product = banner ? undefined : shop.catalog.list.find((known) => file.startsWith(`${known.slug}-`));
    // Equal to file when there was no mark of a small copy to remove. That decides the width
    // further down: full for the original, 300 for a copy.
    const original = file.replace(smallCopy, '');
    const found =
      product && photosOf(product).find((known) => known.road === 'upload' && known.file === original);
    if (!banner && !found) return refusal(404, 'file_not_found');
    const layers = banner
      ? bannerLayers(banner.looks, banner.colors)
      : photoLayers(found?.look ?? '', product?.article.part ?? '', found?.slot ?? 1);
    const fullWidth = specialCase(product?.article.part ?? '')?.photoWidth ?? 1200;
    const width = file === original ? fullWidth : 300;
    // Stored under the requested name, mark included, so the original and its small copy do not
    // replace each other.
    const bytes = await shop.pictures.get(file, () => renderPicture(layers, width, 'jpeg'));
    return picture(request, bytes, 'image/jpeg');
  };
  // The month is matched but not read; the file name alone decides what is drawn.
  shop.router.add('GET', '/2024/:month/:file', upload, hosts);
  shop.router.add('GET', '/wp-content/uploads/2024/:month/:file', upload);
}

function ownerById(shop: Shop, id: number): ShopProduct | undefined {
  return shop.catalog.product(id) ?? shop.catalog.models.get(id)?.family;
}

function picture(request: ShopRequest, bytes: Buffer, type: string): Answer {
  return fileAnswer(request, bytes, type, {
    ...ready,
    'x-zelvora-media-bytes': String(bytes.length),
    'cache-control': 'public, max-age=604800',
  });
}

/** What a picture that is slow, lost or out of order answers instead. */
function troubled(
  request: ShopRequest,
  trouble: PhotoTrouble | undefined,
  asked: Map<string, number>,
): Answer | undefined {
  if (trouble === 'gone') return refusal(404, 'photo_not_found');
  if (trouble === 'failing')
    return {
      ...emptyAnswer(503, { server: 'nginx', 'retry-after': '30' }),
      reason: 'Picture store is being repaired',
    };
  if (trouble !== 'slow') return undefined;
  // Counted by path, so each width of a photo waits separately. The first two requests get 202,
  // the third makes times 3 and lets the picture through, and so do later ones, since the count is
  // not reset.
  const times = (asked.get(request.path) ?? 0) + 1;
  asked.set(request.path, times);
  if (times > 2) return undefined;
  const state = { state: 'generating', event: 'preview.generating' };
  return jsonAnswer({ media: { schema: 'zelvora.media-state.v1', ...state } }, 202, {
    'retry-after': '1',
    'x-zelvora-media-state': state.state,
    'x-zelvora-media-event': state.event,
  });
}
