import { StateError } from '../../base/errors.ts';
import { sameItems } from '../../base/same-items.ts';
import { type PhotoRole, photoRoles } from './photo-candidate.ts';
import { PhotoChoice } from './photo-choice.ts';
import type { AdminPhotos } from './photo-records.ts';

/** An unsaved edit of a product's choice of photos. */
export class PhotoDraft {
  readonly choices: Record<PhotoRole, PhotoChoice>;
  private _base: AdminPhotos;
  private _pinned = false;

  constructor(base: AdminPhotos) {
    this._base = base;
    this.choices = { ...base.roles };
  }

  /** The shop's state that the draft starts from. */
  get base(): AdminPhotos {
    return this._base;
  }

  /** The one default of gallery and card was chosen here: the shop's own never takes its place. */
  get pinned(): boolean {
    return this._pinned;
  }

  get dirty(): boolean {
    return photoRoles.some((role) => !this.choices[role].same(this._base.roles[role]));
  }

  /** The shop could take it as it is. */
  get valid(): boolean {
    return this._base.accepts(this.choices);
  }

  eligible(role: PhotoRole, id: string): boolean {
    return this._base.photos.get(id)?.eligibleRoles.has(role) ?? false;
  }

  /** Whether a photo can become the default. */
  canChoose(role: PhotoRole, id: string): boolean {
    return (this._base.unified ? photoRoles : [role]).every((each) => this.eligible(each, id));
  }

  /** The photos as they are shown: the arranged ones first, also those that are no longer there. */
  ordered(role: PhotoRole): string[] {
    const { default: first, order } = this.choices[role];
    const isLost = first !== undefined && !this.eligible(role, first);
    const others = [...this._base.photos.keys()].filter((id) => this.eligible(role, id));
    return [...new Set([...order, ...(isLost ? [first] : []), ...others])];
  }

  /** Takes the photo at one place to another. */
  move(role: PhotoRole, from: number, to: number): void {
    const rows = this.ordered(role);
    const isRow = (at: number) => at >= 0 && at < rows.length;
    if (from === to || !isRow(from) || !isRow(to)) return;
    rows.splice(to, 0, ...rows.splice(from, 1));
    this.choices[role] = new PhotoChoice(this.choices[role].default, rows);
  }

  /** Makes a photo the default, or leaves that to the shop. False when the photo can't be it. */
  choose(role: PhotoRole, id: string | undefined): boolean {
    if (id !== undefined && !this.canChoose(role, id)) return false;
    const { unified } = this._base;
    if (unified) this._pinned = true;
    for (const each of unified ? photoRoles : [role]) {
      const keepsOrder = unified || id !== undefined;
      this.choices[each] = new PhotoChoice(id, keepsOrder ? this.choices[each].order : []);
    }
    return true;
  }

  /** Takes out a photo that is no longer there. */
  removeMissing(role: PhotoRole, id: string): void {
    if (this.eligible(role, id)) return;
    if (this.choices[role].default === id && this._base.unified) this.choose(role, undefined);
    const { default: first, order } = this.choices[role];
    const others = order.filter((other) => other !== id);
    this.choices[role] = new PhotoChoice(first === id ? undefined : first, others);
  }

  /** Starts from a newer state of the shop: what was changed here stays, the rest follows the shop. */
  rebase(newer: AdminPhotos): void {
    if (newer.owner.key !== this._base.owner.key) throw new StateError('owner changed');
    for (const role of photoRoles) {
      const [old, mine, theirs] = [this._base.roles[role], this.choices[role], newer.roles[role]];
      const first = this._pinned || mine.default !== old.default ? mine.default : theirs.default;
      const order = sameItems(mine.order, old.order) ? theirs.order : mine.order;
      this.choices[role] = new PhotoChoice(first, order);
    }
    this._base = newer;
  }
}
