import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import type { CheckTicket } from '../../../data/session/native-account-access.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { reauthenticationCode } from '../admin-failure.ts';
import { NativePhotoManagement } from '../native-photo-management.ts';
import type { PhotoRole } from '../photo-candidate.ts';
import { PhotoDraft } from '../photo-draft.ts';
import { PhotoDrafts } from '../photo-drafts.ts';
import type { PhotoOwner } from '../photo-owner.ts';
import type { AdminPhotoPriority, AdminPhotos, PhotoPriority } from '../photo-records.ts';

/** What the dialog was opened with; it holds to the sign-in of that moment. */
export interface PhotoManagerInputs {
  readonly controller: AuthController;
  readonly owner: PhotoOwner;
  readonly productName: string;
  readonly sessionIdentity: string;
  /** The photo on which it was opened, as the gallery knows it. */
  readonly pictureKey: string;
  /** It was opened to make that photo the default. */
  readonly selectCurrent: boolean;
  /** Shows the product's photos anew. */
  readonly onSaved: ((productId: number) => Promise<void>) | undefined;
}

/** How the photos of a product are chosen and arranged: nothing is saved from a state that is no longer the shop's. */
export class PhotoManagerState extends ChangeNotifier {
  readonly inputs: PhotoManagerInputs;
  draft: PhotoDraft | undefined;
  /** A newer state of the shop, which waits until somebody has looked at it beside the draft. */
  fresh: AdminPhotos | undefined;
  priority: AdminPhotoPriority | undefined;
  chosenPriority: PhotoPriority;
  role: PhotoRole = 'gallery';
  /** Something is being read, saved or proved, and the photos wait for it. */
  busy = false;
  /** What is shown must be read again before anything is saved, or could not be read: the administrator may ask anew. */
  stale = false;
  /** Nothing was read yet, or the shop was out of reach; or the right that is asked for anew was. */
  isCutOff = true;
  onPriority = false;
  /** The shop wants a fresh proof of who this is. */
  reauth = false;
  /** The last question before a save is being asked. */
  confirming = false;
  message: string | undefined;
  private readonly _dialog: ViewContext;
  private readonly _photos: NativePhotoManagement;
  private readonly _drafts: PhotoDrafts;
  /** The photo of the gallery is yet to be made the default. */
  private _selectCurrent: boolean;
  /** The last word had been given when the shop got out of reach. */
  private _wasConfirming = false;
  private _renewal: Promise<void> | undefined;

  constructor(inputs: PhotoManagerInputs, dialog: ViewContext) {
    super();
    const { controller, owner, sessionIdentity, selectCurrent } = inputs;
    this.inputs = inputs;
    this._dialog = dialog;
    this._photos = new NativePhotoManagement(controller);
    this._drafts = PhotoDrafts.of(controller, sessionIdentity);
    this.draft = this._drafts.get(owner.key);
    this._selectCurrent = selectCurrent;
  }

  get sameSession(): boolean {
    const { controller, sessionIdentity } = this.inputs;
    return controller.signedIn && controller.sessionIdentity === sessionIdentity;
  }

  /** The account that opened the dialog may still administer photos. */
  get allowed(): boolean {
    return this.sameSession && this.inputs.controller.allowsNativeAdmin('admin_product_photos');
  }

  /** The right is asked for anew, as after every break of the line: what is shown stays, and can be arranged. */
  get awaitsRight(): boolean {
    return this.sameSession && this.inputs.controller.awaitsNativeAdmin('admin_product_photos');
  }

  get isOpen(): boolean {
    return this.allowed || this.awaitsRight;
  }

  get googleConfigured(): boolean {
    return this.inputs.controller.googleServerClientId !== undefined;
  }

  /** A save could start from what is shown. */
  get isCurrent(): boolean {
    return this._record?.active(this.inputs.controller) ?? false;
  }

  /** It only has to be read anew under another right, which happens by itself. */
  get isRenewed(): boolean {
    return this._record?.spent === false && !this.isCurrent && !this.stale && this.isOpen;
  }

  /** Something is on its way to or from the shop: also what is yet to be read for the first time. */
  get isWaiting(): boolean {
    const isFirst = this.isOpen && this._record === undefined && !this.stale;
    return this.busy || this.awaitsRight || isFirst;
  }

  get priorityChanged(): boolean {
    return this.priority !== undefined && this.chosenPriority !== this.priority.priority;
  }

  /** Something was changed here that the shop doesn't have. */
  get changed(): boolean {
    return this.onPriority ? this.priorityChanged : (this.draft?.dirty ?? false);
  }

  /** The photos can be chosen and arranged. */
  get editing(): boolean {
    return this._unlocked && !this.fresh && this._isWritable;
  }

  get choosingPriority(): boolean {
    return this._unlocked && (this.priority?.editable ?? false);
  }

  get canSave(): boolean {
    if (!this._unlocked || !this._isWritable || !this.changed) return false;
    return this.onPriority || (!this.fresh && (this.draft?.valid ?? false));
  }

  /** Reads what is shown from the shop, or saves it there. */
  async run({ save = false } = {}): Promise<void> {
    if (!this.allowed || this.busy) return;
    if (save && !(this.confirming && this.canSave && this.isCurrent && this._dialog.isCurrent)) return;
    const { onPriority } = this;
    const { nativeAdminGrant: grant } = this.inputs.controller;
    this._show({ busy: true, confirming: false, message: undefined, isCutOff: false });
    try {
      await this._renewal;
      await (onPriority ? this._runPriority(save) : this._runPhotos(save));
      if (save && this._isOpen && this.message === undefined) {
        const text = onPriority ? 'اولویت عکاسی ثبت شد.' : 'انتخاب تصاویر ثبت شد.';
        ZvToast.show(this._dialog, text, { kind: 'success' });
      }
    } catch (error) {
      if (this._isOpen) {
        const refusal = this._refusal(error, grant);
        const isCutOff = refusal === undefined;
        this._wasConfirming = isCutOff && (save || this._wasConfirming);
        const message = refusal ?? (save ? notSettled : notRead);
        this._show({ stale: true, reauth: wantsProof(error), isCutOff, message });
      }
    } finally {
      this._show({ busy: false, stale: this.stale || !this._isUsable });
    }
    this._confirmAgain();
  }

  /** Goes on by itself as soon as the right is there again. Gives the way to stop. */
  follow(): () => void {
    const { controller } = this.inputs;
    const heal = () => void this.heal();
    controller.addListener(heal);
    return () => controller.removeListener(heal);
  }

  /** Reads what could not be read, or has become old with the right under which it was read. */
  async heal(): Promise<void> {
    const isWanted = this.isRenewed || this.isCutOff;
    if (!isWanted || !this.allowed || this.busy || this.reauth || this._renewal) return;
    this._renewal = this._renew();
    await this._renewal;
  }

  /** Shows the photos of a role, or without one the priority. */
  tab(role: PhotoRole | undefined): void {
    if (this.busy || !this.isOpen) return;
    const { stale: wasStale, onPriority: wasOnPriority } = this;
    const onPriority = role === undefined;
    this._wasConfirming = false;
    this._show({
      onPriority,
      role: role ?? this.role,
      confirming: false,
      message: undefined,
      // What failed there says nothing of what is read here.
      stale: wasStale && onPriority === wasOnPriority,
    });
    const isOld = !this.isCurrent && !this.isRenewed;
    if (isOld) this._show({ isCutOff: true });
    if ((wasStale || isOld) && !this.reauth) void this.run();
  }

  /** The road of every edit. */
  change(edit: () => void): void {
    if (!this.isOpen || !this._unlocked || (!this.onPriority && this.fresh)) return;
    edit();
    this._remember();
    this._show({ confirming: false, message: undefined });
  }

  /** Asks the last question before the save, or takes it back. */
  confirm(confirming: boolean): void {
    if (!confirming || this.canSave) this._show({ confirming });
  }

  /** Goes back to what the shop has. */
  discard(): void {
    if (this.onPriority) {
      this._show({ chosenPriority: this.priority?.priority });
      return;
    }
    const base = this.fresh ?? this.draft?.base;
    if (!base) return;
    this.draft = new PhotoDraft(base);
    this._remember();
    this._show({ fresh: undefined });
  }

  /** Takes the newer state of the shop under the draft. */
  review(): void {
    if (!this.fresh || !this.draft) return;
    this.draft.rebase(this.fresh);
    this._remember();
    this._show({ fresh: undefined, message: undefined });
  }

  /** Proves with the linked Google account who this is. */
  async confirmAccount(): Promise<void> {
    const { controller } = this.inputs;
    if (this.busy || !this.sameSession || !this.googleConfigured) return;
    this._show({ busy: true });
    try {
      const isProved = await controller.reauthenticateGoogle();
      // The question to Google has ended the former reading of the account, also when it was not answered.
      if (this.sameSession) await controller.refreshProfile();
      if (!this._isOpen) return;
      if (isProved) {
        const message = 'هویت تأیید شد. پیش از ثبت مجدد، اطلاعات تازه را بررسی کنید.';
        this._show({ message, reauth: false, stale: true });
      } else this._show({ message: notProved });
    } catch {
      this._show({ message: notProved });
    } finally {
      this._show({ busy: false });
    }
  }

  private get _isOpen(): boolean {
    return this._dialog.mounted && this.isOpen;
  }

  private get _record(): AdminPhotos | AdminPhotoPriority | undefined {
    return this.onPriority ? this.priority : (this.fresh ?? this.draft?.base);
  }

  /** It was read, and no save has started from it. */
  private get _isUsable(): boolean {
    return this._record?.spent === false;
  }

  private get _unlocked(): boolean {
    return !this.busy && !this.stale && !this.reauth;
  }

  private get _isWritable(): boolean {
    return (this.isCurrent || this.isRenewed) && (this._record?.editable ?? false);
  }

  /** Unless the shop has something else now, nobody sees that it was asked. */
  private async _renew(): Promise<void> {
    const { nativeAdminGrant: grant } = this.inputs.controller;
    this._show({ isCutOff: false });
    try {
      await (this.onPriority ? this._runPriority(false) : this._runPhotos(false));
      if (this.message === notRead || this.message === notSettled) this._show({ message: undefined });
    } catch (error) {
      const message = this._refusal(error, grant);
      if (message === undefined) this._show({ isCutOff: true });
      else if (this._isOpen) {
        this._show({ stale: true, reauth: wantsProof(error), confirming: false, message });
      }
    }
    this._renewal = undefined;
    this._confirmAgain();
    this._show({ stale: this.stale || !(this.busy || this._isUsable) });
  }

  private _confirmAgain(): void {
    if (!this._wasConfirming || this.isCutOff) return;
    this._wasConfirming = false;
    this.confirm(true);
  }

  /** What the shop has refused, in words for the administrator; nothing for what it could not be asked. */
  private _refusal(error: unknown, grant: CheckTicket | undefined): string | undefined {
    return grant === this.inputs.controller.nativeAdminGrant ? refusalNotice(error) : undefined;
  }

  private async _runPriority(save: boolean): Promise<void> {
    const { priority: old, chosenPriority } = this;
    const found =
      save && old
        ? await this._photos.saveAdminPhotoPriority(old, chosenPriority)
        : await this._photos.readAdminPhotoPriority(this.inputs.owner);
    if (!this._isOpen) return;
    const keepsChoice = !save && this.priorityChanged;
    this._show({ priority: found, stale: false });
    if (!found.editable) this._show({ message: 'دسترسی ثبت اولویت عکاسی ندارید.' });
    if (!keepsChoice) this._show({ chosenPriority: found.priority });
    else if (found.priority !== old?.priority) {
      const message = 'اولویت تازه دریافت شد. انتخاب خود را پیش از ثبت بررسی کنید.';
      this._show({ confirming: false, message });
    }
  }

  private async _runPhotos(save: boolean): Promise<void> {
    const { owner, onSaved } = this.inputs;
    if (!save || !this.draft) {
      const photos = await this._photos.readAdminPhotos(owner);
      if (this._isOpen) this._applyRead(photos);
      return;
    }
    const saved = await this._photos.saveAdminPhotos(this.draft.base, this.draft.choices);
    if (!this._isOpen) return;
    this.draft = new PhotoDraft(saved);
    this._remember();
    this.notifyListeners();
    try {
      if (!onSaved) throw new Error('Nobody shows the photos');
      await onSaved(owner.productId);
    } catch {
      // The shop has the change; only the gallery behind the dialog still shows the former photos.
      const message = 'تغییر ثبت شد. نمایش تصویر تازه به دریافت دوبارهٔ کالا نیاز دارد.';
      if (this._isOpen) this._show({ message });
    }
  }

  private _applyRead(photos: AdminPhotos): void {
    this._show({ stale: false, fresh: undefined });
    const { draft } = this;
    if (!draft?.dirty) this.draft = new PhotoDraft(photos);
    else if (draft.base.revision !== photos.revision || draft.base.unified !== photos.unified) {
      this._selectCurrent = false;
      this._show({ fresh: photos, confirming: false });
      return;
    } else draft.rebase(photos);

    if (!photos.editable) this._show({ message: 'ویرایش تصاویر این کالا برای حساب شما مجاز نیست.' });
    else if (this._selectCurrent && !this._choosePicture(photos)) {
      const message = 'این تصویر برای پیش‌فرض انتخاب‌شده قابل استفاده نیست. تصویر دیگری انتخاب کنید.';
      this._show({ message });
    }
    this._selectCurrent = false;
    this._remember();
  }

  /** Makes the photo on which the dialog was opened the default; false when it can't be. */
  private _choosePicture({ photos }: AdminPhotos): boolean {
    const photo = [...photos.values()].find(
      ({ viewerPhotoKey }) => viewerPhotoKey === this.inputs.pictureKey,
    );
    return photo !== undefined && (this.draft?.choose(this.role, photo.id) ?? false);
  }

  private _remember(): void {
    if (this.isOpen && this.draft) this._drafts.remember(this.inputs.owner.key, this.draft);
  }

  private _show(changes: Partial<PhotoManagerLook>): void {
    Object.assign(this, changes);
    this.notifyListeners();
  }
}

type PhotoManagerLook = Pick<
  PhotoManagerState,
  | 'fresh'
  | 'priority'
  | 'chosenPriority'
  | 'role'
  | 'busy'
  | 'stale'
  | 'isCutOff'
  | 'onPriority'
  | 'reauth'
  | 'confirming'
  | 'message'
>;

const notProved = 'تأیید هویت کامل نشد. دوباره تلاش کنید.';
const notRead = 'دریافت اطلاعات ممکن نشد. دوباره تلاش کنید.';
const notSettled = 'نتیجهٔ ثبت مشخص نشد. ابتدا وضعیت سایت را دوباره بخوانید.';

function wantsProof(error: unknown): boolean {
  return error instanceof AuthFailure && error.body.code === reauthenticationCode;
}

function refusalNotice(error: unknown): string | undefined {
  const status = error instanceof AuthFailure ? error.status : undefined;
  if (wantsProof(error)) {
    return 'هویت خود را با حساب متصل گوگل تأیید کنید یا با شمارهٔ همراه دوباره وارد شوید.';
  }
  if (status === 409 || status === 412) {
    return 'اطلاعات سایت تغییر کرده است. تغییرهای شما حفظ شد. نسخهٔ تازه را بررسی کنید.';
  }
  if (status === 401 || status === 403) return 'اجازهٔ کافی ندارید یا باید دوباره وارد شوید.';
  if (status === 400) return 'این انتخاب معتبر نیست. اطلاعات تازه را بررسی کنید.';
  return undefined;
}
