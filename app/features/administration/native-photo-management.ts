/*
 * Carries reads and writes of two records kept for each product, its photo choices and its photo
 * priority, through one shared request path. A public method pairs a place, meaning a path and a
 * parser, with the payload and success test of a save. The shared step gets the grant, lets one
 * request at a time run for a path and controller, and turns unfamiliar errors into a 502. A save
 * starts from a record that an earlier read or save returned, since that record supplies the
 * revision and serves for one write only.
 */
import type { JsonObject } from '../../base/json.ts';
import { utf8Length } from '../../base/utf8.ts';
import { requestUuid } from '../../base/uuid.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { isRefusal } from '../../data/shop-failures.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { adminFailure } from './admin-failure.ts';
import { AdminFrame, type AdminGrant } from './admin-frame.ts';
import { photoRoles } from './photo-candidate.ts';
import type { PhotoChoice } from './photo-choice.ts';
import type { PhotoOwner } from './photo-owner.ts';
import {
  AdminPhotoPriority,
  AdminPhotos,
  type PhotoChoices,
  type PhotoPriority,
  type PhotoResource,
  photoPriorities,
} from './photo-records.ts';

/** Something that the shop keeps about photos, and how its answers are read. */
interface PhotoPlace<Resource extends PhotoResource> {
  readonly path: string;
  read(grant: AdminGrant, answer: JsonObject): Resource;
}

/** A write, and how to tell from the shop's state that it has been done. */
interface PhotoWrite<Resource extends PhotoResource> {
  readonly current: Resource;
  readonly payload: JsonObject;
  matches(resource: Resource): boolean;
}

const capability = 'admin_product_photos';
const mostBytes = 32_768;

/** The paths with a request under way, for each session controller: a second request for the same one is refused. */
const underWay = new WeakMap<AuthController, Set<string>>();

/**
 * Reads and writes the choice, order and priority of a product's photos. Writes use optimistic locking and are sent
 * once: when the answer proves nothing, the shop's state is read. Every failure is an `AuthFailure`.
 */
export class NativePhotoManagement {
  private readonly _auth: AuthController;
  private readonly _frame: AdminFrame;

  constructor(auth: AuthController) {
    this._auth = auth;
    this._frame = new AdminFrame(auth);
  }

  readAdminPhotos(owner: PhotoOwner): Promise<AdminPhotos> {
    return this._request(photosOf(owner));
  }

  async saveAdminPhotos(current: AdminPhotos, choices: PhotoChoices): Promise<AdminPhotos> {
    const { gallery, card } = choices;
    // Copies the two references, because the caller's object may be a draft whose entries are
    // replaced while the request runs. The success test runs after that wait and must compare with
    // what was sent.
    const wanted = { gallery, card };
    const isWanted = (roles: PhotoChoices) => photoRoles.every((role) => roles[role].same(wanted[role]));
    if (!current.accepts(wanted) || isWanted(current.roles)) throw adminFailure(400);
    const payload = { roles: { gallery: choiceJson(gallery), card: choiceJson(card) } };
    const matches = (photos: AdminPhotos) => isWanted(photos.roles);
    return this._request(photosOf(current.owner), { current, payload, matches });
  }

  readAdminPhotoPriority(owner: PhotoOwner): Promise<AdminPhotoPriority> {
    return this._request(priorityOf(owner));
  }

  async saveAdminPhotoPriority(
    current: AdminPhotoPriority,
    priority: PhotoPriority,
  ): Promise<AdminPhotoPriority> {
    if (!photoPriorities.includes(priority) || priority === current.priority) throw adminFailure(400);
    // An undefined priority goes out as null, since JSON.stringify would drop an undefined field
    // and the body would then name no priority.
    return this._request(priorityOf(current.owner), {
      current,
      payload: { priority: priority ?? null },
      matches: (saved) => saved.priority === priority,
    });
  }

  private async _request<Resource extends PhotoResource>(
    place: PhotoPlace<Resource>,
    write?: PhotoWrite<Resource>,
  ): Promise<Resource> {
    const grant = this._frame.adminGrant(capability);
    const paths = pathsUnderWay(this._auth);
    // No await stands between this check and the add below, so two calls can't both find the path
    // free.
    if (paths.has(place.path)) throw adminFailure(423);
    paths.add(place.path);
    try {
      // The awaits keep the path marked until the request settles, and let the catch below see its
      // failure.
      return write ? await this._write(place, grant, write) : await this._read(place, grant);
    } catch (error) {
      throw error instanceof AuthFailure ? error : adminFailure(502);
    } finally {
      paths.delete(place.path);
    }
  }

  private async _read<Resource extends PhotoResource>(
    { path, read }: PhotoPlace<Resource>,
    grant: AdminGrant,
  ): Promise<Resource> {
    return read(grant, await this._frame.adminRequest(grant, capability, 'GET', path));
  }

  private async _write<Resource extends PhotoResource>(
    place: PhotoPlace<Resource>,
    grant: AdminGrant,
    { current, payload, matches }: PhotoWrite<Resource>,
  ): Promise<Resource> {
    const { owner, revision } = current;
    if (!current.editable) throw adminFailure(403);
    if (!current.active(this._auth)) throw adminFailure(409);
    const requestId = requestUuid();
    const body = { ...owner.fields, ...payload, request_id: requestId };
    if (utf8Length(JSON.stringify(body)) > mostBytes) throw adminFailure(400);
    // Both conditions count: if the revision was "A" and "high" is wanted, an answer with "high"
    // still at "A" doesn't prove the write.
    const isDone = (resource: Resource) => resource.revision !== revision && matches(resource);

    // Set after the local checks, so that a write refused by them leaves the record usable, and
    // before sending, so that no second write can start from it. It stays set even when the shop
    // refuses.
    current.spent = true;
    try {
      const options = { body, revision };
      const answer = await this._frame.adminRequest(grant, capability, 'PUT', place.path, options);
      const saved = place.read(grant, answer);
      if (isDone(saved) && answer.request_id === requestId) return saved;
    } catch (error) {
      // The shop has refused: nothing was written.
      if (isRefusal(error)) throw error;
    }
    // Reached after an answer that proves nothing or an error that isn't a refusal. This reading
    // is judged by revision and content alone, without the request id, so an equal change made by
    // someone else also counts as done.
    const found = await this._read(place, grant);
    if (!isDone(found)) throw adminFailure(503);
    return found;
  }
}

const photosOf = (owner: PhotoOwner): PhotoPlace<AdminPhotos> => ({
  path: owner.path,
  read: (grant, answer) => new AdminPhotos(owner, grant, answer),
});

/**
 * The longer path is a separate entry among those under way, so a product's priority and its
 * photos can be requested at the same time.
 */
const priorityOf = (owner: PhotoOwner): PhotoPlace<AdminPhotoPriority> => ({
  path: `${owner.path}/priority`,
  read: (grant, answer) => new AdminPhotoPriority(owner, grant, answer),
});

function pathsUnderWay(auth: AuthController): Set<string> {
  let paths = underWay.get(auth);
  if (!paths) underWay.set(auth, (paths = new Set()));
  return paths;
}

function choiceJson({ default: first, order }: PhotoChoice): JsonObject {
  return { default: first ?? null, order: [...order] };
}
