/*
 * Shows administrators the candidate photos of a product or model, with the choice and order for
 * gallery and card, and takes changes to these and to the priority. Every request first resolves
 * its owner; reads turn the stored slots into opaque ids, and writes turn ids back into slots.
 * Both kinds of write share one path that compares the sent revision with the present one, applies
 * the change, raises a counter in the settings and answers with the new state.
 */
import { isJsonObject, type JsonObject, type JsonValue } from '../../app/base/json.ts';
import {
  background,
  hexDigest,
  type Photo,
  photoAddress,
  photosOf,
  vaultPhotosOf,
  viewerPhotoKey,
} from '../catalog/photos.ts';
import type { PhotoChoice, PhotoRoles, ShopModel, ShopProduct } from '../catalog/shop-product.ts';
import { readAdminWrite, uncached } from '../http/admin-write.ts';
import { jsonAnswer } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/** The product or model whose photos are administered. */
interface PhotoOwner {
  readonly id: number;
  readonly family: ShopProduct;
  /**
   * Undefined when the id is that of a product itself; family is then the owner.
   */
  readonly model: ShopModel | undefined;
}

const roles = ['gallery', 'card'] as const;
type Role = (typeof roles)[number];

const unifiedDefaults = 'photo-defaults-unified';
const proofWanted = 'photo-write-wants-proof';
const readOnly = 'photos-read-only';
const unavailable = 'photos-unavailable';
/**
 * Null is a value of its own here: it takes the priority away.
 */
const priorities: readonly unknown[] = [null, 'normal', 'high', 'urgent'];

/** Administrators choose and arrange the photos of a product, and say how urgently it needs new ones. */
export function adminPhotoRoutes(shop: Shop): void {
  const { accounts, answered, catalog, router, settings, switches } = shop;
  switches.declare({
    [unifiedDefaults]: 'the gallery and the card of a product have one default photo between them',
    [proofWanted]: 'the next change of photos wants a fresh proof of who makes it',
    [readOnly]: 'photos and priorities can be looked at, not changed',
    [unavailable]: "nobody can look at a product's photos to choose among them",
  });

  // Models are looked up first, so the id of a model gives the model with its family; any other id
  // has to be a product.
  const ownerOf = (request: ShopRequest): PhotoOwner => {
    accounts.requireAdministrator(request, 'admin_product_photos');
    const id = request.id();
    const found = catalog.models.get(id);
    const family = found?.family ?? catalog.product(id);
    if (!family) throw new BadRequest(404, 'product_not_found');
    return { id, family, model: found?.model };
  };
  /** Every write counts, also one that brings back what was there before. */
  const writesOf = (what: string, id: number) => Number(settings.get(`${what}.${id}.writes`) ?? 0);
  // The counter goes into the revision. If a choice goes from A to B and back to A, whoever saw
  // the first A still holds an outdated revision.
  const count = (what: string, id: number) => settings.set(`${what}.${id}.writes`, writesOf(what, id) + 1);

  const photosJson = (owner: PhotoOwner): JsonObject => {
    const { id, family, model } = owner;
    const { photoRevision, photoRoles } = model ?? family;
    const chosen = JSON.stringify(photoRoles ?? null);
    // Taken once and kept, so that candidates, choices and preview_status of one answer agree.
    const isUnavailable = switches.take(unavailable);
    const choice = (role: Role) => choiceJson(owner, isUnavailable ? undefined : photoRoles?.[role]);
    // The revision covers the counter, the photos' own revision and the stored choice, so new
    // photos outdate an open form just as another administrator's write does.
    return {
      ...identity(owner),
      revision: hexDigest('photos', id, writesOf('photos', id), photoRevision, chosen),
      can_edit: !switches.take(readOnly),
      candidates: isUnavailable ? [] : candidates(owner).map((photo) => candidateJson(owner, photo)),
      unified_defaults: switches.take(unifiedDefaults),
      preview_status: isUnavailable ? 'temporarily_unavailable' : 'ready',
      roles: { gallery: choice('gallery'), card: choice('card') },
    };
  };
  const priorityJson = (owner: PhotoOwner): JsonObject => ({
    ...identity(owner),
    revision: hexDigest('photo-priority', owner.id, writesOf('photo-priority', owner.id)),
    can_edit: !switches.take(readOnly),
    priority: settings.get(`photo-priority.${owner.id}`) ?? null,
  });

  /** Takes a write once, from who has seen the present state. */
  const write = async (
    request: ShopRequest,
    what: 'photos' | 'photo-priority',
    stateOf: (owner: PhotoOwner) => JsonObject,
    change: (owner: PhotoOwner, body: JsonObject) => void,
  ) => {
    const owner = ownerOf(request);
    const { accountId } = accounts.require(request);
    const { id: requestId, revision, body } = await readAdminWrite(request);
    // The body must repeat all four members of the identity with the same type: an id sent as text
    // is refused. This catches a form sent to the address of another product.
    if (Object.entries(identity(owner)).some(([name, value]) => body[name] !== value))
      throw new BadRequest(422, 'other_product');
    // Checked before the request id is used, so the same request can be sent again after the
    // proof.
    if (switches.take(proofWanted)) throw new BadRequest(403, 'reauthentication_required');
    // The checks of revision and permission stand inside the callback: a repeat answered from the
    // first run isn't refused because its own write has changed the revision. The key keeps
    // request ids of different accounts and owners apart.
    const { answer } = answered.once(`${what}.${accountId}.${owner.id}`, requestId, body, () => {
      const { revision: present, can_edit: mayEdit } = stateOf(owner);
      if (mayEdit !== true) throw new BadRequest(403, 'read_only');
      if (revision !== present) throw new BadRequest(409, 'photos_changed');
      // If this throws, the counter stays as it was and so the client's revision remains good.
      change(owner, body);
      count(what, owner.id);
      // The state is built again after counting, which gives the client the revision it needs for
      // its next write.
      return { ...stateOf(owner), request_id: requestId };
    });
    return jsonAnswer(answer, 200, uncached);
  };

  const path = '/admin/products/:id/photos';
  router.api('GET', path, (request) => jsonAnswer(photosJson(ownerOf(request)), 200, uncached));
  router.api('PUT', path, (request) =>
    write(request, 'photos', photosJson, (owner, { roles: wanted }) =>
      catalog.change(owner.id, { photoRoles: readRoles(owner, wanted, switches.take(unifiedDefaults)) }),
    ),
  );
  router.api('GET', `${path}/priority`, (request) =>
    jsonAnswer(priorityJson(ownerOf(request)), 200, uncached),
  );
  router.api('PUT', `${path}/priority`, (request) =>
    write(request, 'photo-priority', priorityJson, ({ id }, { priority = '' }) => {
      // A missing priority became an empty text, which isn't in the list, so it can't be mistaken
      // for null.
      if (!priorities.includes(priority)) throw new BadRequest(422, 'invalid_priority');
      settings.set(`photo-priority.${id}`, priority);
    }),
  );
}

function identity({ id, family, model }: PhotoOwner): JsonObject {
  return {
    product_code: (model ?? family).sku,
    woocommerce_id: id,
    type: model ? 'product_variation' : 'product',
    parent_id: model ? family.id : 0,
  };
}

/**
 * One photo per slot: where both lists have a slot, the one from the vault replaces the shown one.
 */
function candidates({ family, model }: PhotoOwner): Photo[] {
  const photos = new Map<number, Photo>();
  for (const photo of [...photosOf(family, model), ...vaultPhotosOf(family, model)])
    photos.set(photo.slot, photo);
  return [...photos.values()].sort((a, b) => a.slot - b.slot);
}

/**
 * Depends on the owner's SKU and the slot alone, so an id from an earlier answer can be computed
 * again and compared; no table of ids is needed.
 */
function photoId({ ownerSku, slot }: Photo): string {
  return hexDigest('photo-id', ownerSku, slot);
}

/** Cards show products on white: the measuring grid stays in the gallery. */
function eligibleRoles(photo: Photo): Role[] {
  return background(photo) === 'white' ? ['gallery', 'card'] : ['gallery'];
}

function candidateJson({ family, model }: PhotoOwner, photo: Photo): JsonObject {
  // Compared by slot, so a photo counts as shown even where its candidate came from the vault
  // list.
  const isShown = photosOf(family, model).some(({ slot }) => slot === photo.slot);
  return {
    id: photoId(photo),
    url: photoAddress(photo, 300),
    source: !isShown ? 'vault' : photo.road === 'upload' ? 'attachment' : 'directory',
    background: background(photo),
    eligible_roles: eligibleRoles(photo),
    viewer_photo_key: viewerPhotoKey(photo),
  };
}

function choiceJson(owner: PhotoOwner, choice: PhotoChoice | undefined): JsonObject {
  const ids = new Map(candidates(owner).map((photo) => [photo.slot, photoId(photo)]));
  const { default: first, order } = choice ?? { default: null, order: [] };
  // Slots without a candidate vanish from the answer: with candidates 1 and 2, an order of 2, 5, 1
  // is told as the ids of 2 and 1, and a default of 5 as null.
  return { default: (first && ids.get(first)) ?? null, order: order.flatMap((slot) => ids.get(slot) ?? []) };
}

/**
 * Both roles must be sent in full, and everything is checked before the caller stores anything.
 */
function readRoles(owner: PhotoOwner, wanted: JsonValue | undefined, unified: boolean): PhotoRoles {
  const read = (role: Role): PhotoChoice => {
    const choice = isJsonObject(wanted) ? wanted[role] : undefined;
    // A photo that isn't on white is missing from the card's list, so its id is refused there as
    // unknown.
    const photos = candidates(owner).filter((photo) => eligibleRoles(photo).includes(role));
    const slotOf = (id: unknown) => {
      const photo = photos.find((known) => photoId(known) === id);
      if (!photo) throw new BadRequest(422, 'unknown_photo');
      return photo.slot;
    };
    if (!isJsonObject(choice) || !Array.isArray(choice.order)) throw new BadRequest(422, 'invalid_choice');
    const order = choice.order.map(slotOf);
    // Slots 1, 2, 1 make a set of two against a length of three and are refused.
    if (new Set(order).size !== order.length) throw new BadRequest(422, 'invalid_choice');
    // The default has to be an eligible photo but needn't occur in the order. Null must be written
    // out: a missing default is looked up as an id and fails.
    return { default: choice.default === null ? null : slotOf(choice.default), order };
  };
  const [gallery, card] = [read('gallery'), read('card')];
  const present = (owner.model ?? owner.family).photoRoles;
  // Under unified defaults, stored defaults of 1 and 2 may stay while the order changes. Moving
  // the gallery to 3 alone is refused; moving both to 3 passes.
  const isChanged =
    gallery.default !== (present?.gallery.default ?? null) ||
    card.default !== (present?.card.default ?? null);
  if (unified && isChanged && gallery.default !== card.default) throw new BadRequest(422, 'defaults_differ');
  return { gallery, card };
}
