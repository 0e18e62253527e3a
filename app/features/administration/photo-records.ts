import { type JsonObject, objectMap } from '../../base/json.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { adminFailure } from './admin-failure.ts';
import type { AdminGrant } from './admin-frame.ts';
import { type AdminPhoto, type PhotoRole, parseAdminPhoto, photoRoles } from './photo-candidate.ts';
import { mostPhotos, PhotoChoice } from './photo-choice.ts';
import type { PhotoOwner } from './photo-owner.ts';

export type PhotoChoices = Readonly<Record<PhotoRole, PhotoChoice>>;

/** What the shop keeps about the photos of a product, as one reading found it. */
export abstract class PhotoResource {
  readonly owner: PhotoOwner;
  readonly grant: AdminGrant;
  readonly revision: string;
  readonly editable: boolean;
  /** A write that starts from here has been sent: whatever came of it, no other may. */
  spent = false;

  constructor(owner: PhotoOwner, grant: AdminGrant, answer: JsonObject) {
    owner.check(answer);
    this.owner = owner;
    this.grant = grant;
    this.revision = String(answer.revision);
    this.editable = answer.can_edit === true;
  }

  /** A write may start from here. */
  active(auth: AuthController): boolean {
    return (
      !this.spent && auth.allowsNativeAdmin('admin_product_photos') && auth.nativeAdminGrant === this.grant
    );
  }
}

/** The photos of a product, with the choice and the order that hold in the shop. */
export class AdminPhotos extends PhotoResource {
  /** By their ids, in the shop's order. */
  readonly photos: ReadonlyMap<string, AdminPhoto>;
  readonly roles: PhotoChoices;
  /** Gallery and card have one default between them. */
  readonly unified: boolean;
  /** The shop can't show the photos at this moment. */
  readonly unavailable: boolean;

  constructor(owner: PhotoOwner, grant: AdminGrant, answer: JsonObject) {
    super(owner, grant, answer);
    const { candidates, unified_defaults: unified } = answer;
    if (!Array.isArray(candidates) || candidates.length > mostPhotos || typeof unified !== 'boolean') {
      throw adminFailure(502);
    }
    this.photos = photosById(candidates.map((candidate) => parseAdminPhoto(candidate, owner)));
    this.unified = unified;
    this.unavailable = answer.preview_status === 'temporarily_unavailable';
    const roles = objectMap(answer.roles);
    this.roles = { gallery: PhotoChoice.parse(roles.gallery), card: PhotoChoice.parse(roles.card) };
    if (!this.accepts(this.roles)) throw adminFailure(502);
  }

  /** Whether the shop can take these choices in place of its own. */
  accepts(choices: Partial<PhotoChoices>): boolean {
    let changesDefault = false;
    for (const role of photoRoles) {
      const choice = choices[role];
      if (!choice || new Set(choice.order).size !== choice.order.length) return false;
      const { default: first, order } = choice;
      const named = first === undefined ? order : [first, ...order];
      if (!named.every((id) => this.photos.get(id)?.eligibleRoles.has(role))) return false;
      if (first !== this.roles[role].default) changesDefault = true;
    }
    return !this.unified || !changesDefault || choices.gallery?.default === choices.card?.default;
  }
}

function photosById(photos: readonly AdminPhoto[]): ReadonlyMap<string, AdminPhoto> {
  const byId = new Map(photos.map((photo) => [photo.id, photo]));
  const keys = photos.flatMap(({ viewerPhotoKey }) => viewerPhotoKey ?? []);
  if (byId.size !== photos.length || new Set(keys).size !== keys.length) throw adminFailure(502);
  return byId;
}

/** How urgently a product is to be photographed, from "nobody has said" to "at once". */
export const photoPriorities = [undefined, 'normal', 'high', 'urgent'] as const;
export type PhotoPriority = (typeof photoPriorities)[number];

export class AdminPhotoPriority extends PhotoResource {
  readonly priority: PhotoPriority;

  constructor(owner: PhotoOwner, grant: AdminGrant, answer: JsonObject) {
    super(owner, grant, answer);
    const { priority } = answer;
    const known = photoPriorities.find((name) => name === priority);
    if (known === undefined && priority !== null) throw adminFailure(502);
    this.priority = known;
  }
}
