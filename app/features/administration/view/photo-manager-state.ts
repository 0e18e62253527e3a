import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { isPassing } from '../../../data/shop-failures.ts';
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

/** The photos of a role, or how urgently the product is to be photographed. */
export type PhotoManagerPanel = PhotoRole | 'priority';

/** Where the dialog stands between two requests. */
export type PhotoManagerStep =
  | { readonly kind: 'edit' }
  /** The last question before a save is being asked. */
  | { readonly kind: 'confirm' }
  /** What is shown must be read again before anything is saved. */
  | { readonly kind: 'read'; readonly isCutOff: boolean }
  /** The shop wants a fresh proof of who this is. */
  | { readonly kind: 'prove' };

const editStep = { kind: 'edit' } as const;

type Changes = Partial<
  Pick<PhotoManagerState, 'fresh' | 'priority' | 'chosenPriority' | 'panel' | 'busy' | 'step' | 'message'>
>;

/**
 * The state of the dialog in which a product's photos are chosen and arranged. Nothing is saved from an outdated
 * state.
 */
export class PhotoManagerState extends ChangeNotifier {
  readonly inputs: PhotoManagerInputs;
  draft: PhotoDraft | undefined;
  /** A newer state of the shop, which waits until somebody has looked at it beside the draft. */
  fresh: AdminPhotos | undefined;
  priority: AdminPhotoPriority | undefined;
  chosenPriority: PhotoPriority;
  panel: PhotoManagerPanel = 'gallery';
  /** Something is being read, saved or proved, and everything else waits for it. */
  busy = false;
  step: PhotoManagerStep = editStep;
  message: string | undefined;
  private readonly _dialog: ViewContext;
  private readonly _photos: NativePhotoManagement;
  private readonly _drafts: PhotoDrafts;
  /** The photo of the gallery is yet to be made the default. */
  private _selectCurrent: boolean;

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

  get googleConfigured(): boolean {
    return this.inputs.controller.googleServerClientId !== undefined;
  }

  get onPriority(): boolean {
    return this.panel === 'priority';
  }

  /** The newer state of the shop, where it concerns what is shown. */
  get news(): AdminPhotos | undefined {
    return this.onPriority ? undefined : this.fresh;
  }

  /** What is shown can't be the base of a save any more, or could not be read. */
  get isOutdated(): boolean {
    const isFirst = this._record === undefined && this.busy;
    return this.step.kind === 'read' || !(this._isActive || isFirst);
  }

  /** The shop was out of reach or busy when it was asked. */
  get isCutOff(): boolean {
    return this.step.kind === 'read' && this.step.isCutOff;
  }

  /** Something was changed here that the shop doesn't have. */
  get changed(): boolean {
    return this.onPriority ? this.priorityChanged : (this.draft?.dirty ?? false);
  }

  get priorityChanged(): boolean {
    return this.priority !== undefined && this.chosenPriority !== this.priority.priority;
  }

  /** What is shown can be changed and saved. */
  get editing(): boolean {
    return this._isUnlocked && this._isActive && this._record?.editable === true && !this.news;
  }

  get choosingPriority(): boolean {
    return this._isUnlocked && this.priority?.editable === true;
  }

  get canSave(): boolean {
    return this.editing && this.changed && (this.onPriority || this.draft?.valid === true);
  }

  /** Reads what is shown from the shop, or saves it there. */
  async run({ save = false } = {}): Promise<void> {
    if (!this.allowed || this.busy) return;
    if (save && !(this.step.kind === 'confirm' && this.canSave && this._dialog.isCurrent)) return;
    if (this.step.kind === 'confirm') this.step = editStep;
    this.message = undefined;
    await this._run(save);
  }

  /** Reads again what could not be read, and shows nothing of that until it is there. */
  async heal(): Promise<void> {
    if (this.isCutOff && this.allowed && !this.busy) await this._run(false);
  }

  /** Turns to another panel, which is read when there is nothing to start from. */
  tab(panel: PhotoManagerPanel): void {
    if (this.busy || !this.allowed) return;
    Object.assign(this, { panel, step: editStep, message: undefined });
    if (this._isActive) this.notifyListeners();
    else void this.run();
  }

  /** Every edit goes through here. */
  change(edit: () => void): void {
    if (!this.allowed || !this._isUnlocked || this.news) return;
    edit();
    this._remember();
    this._show({ step: editStep, message: undefined });
  }

  /** Asks the last question before the save, or takes it back. */
  confirm(confirming: boolean): void {
    if (!confirming) this._show({ step: editStep });
    else if (this.canSave) this._show({ step: { kind: 'confirm' } });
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
      if (!isProved) this._show({ message: notProved });
      else if (this._isOpen) {
        const message = 'هویت تأیید شد. پیش از ثبت مجدد، اطلاعات تازه را بررسی کنید.';
        this._show({ message, step: { kind: 'read', isCutOff: false } });
      }
    } catch {
      this._show({ message: notProved });
    }
    this._show({ busy: false });
  }

  private get _isOpen(): boolean {
    return this._dialog.mounted && this.allowed;
  }

  private get _record(): AdminPhotos | AdminPhotoPriority | undefined {
    return this.onPriority ? this.priority : (this.fresh ?? this.draft?.base);
  }

  private get _isActive(): boolean {
    return this._record?.active(this.inputs.controller) ?? false;
  }

  private get _isUnlocked(): boolean {
    return !this.busy && (this.step.kind === 'edit' || this.step.kind === 'confirm');
  }

  private async _run(save: boolean): Promise<void> {
    const { onPriority } = this;
    this._show({ busy: true });
    try {
      const message = await (onPriority ? this._runPriority(save) : this._runPhotos(save));
      if (this._isOpen) {
        this._show({ step: editStep, message });
        const text = onPriority ? 'اولویت عکاسی ثبت شد.' : 'انتخاب تصاویر ثبت شد.';
        if (save && message === undefined) ZvToast.show(this._dialog, text, { kind: 'success' });
      }
    } catch (error) {
      const step = wantsProof(error)
        ? ({ kind: 'prove' } as const)
        : ({ kind: 'read', isCutOff: isPassing(error) } as const);
      if (this._isOpen) this._show({ step, message: noticeOf(error, save) });
    }
    this._show({ busy: false });
  }

  /** Gives what is to be told of it, if anything. */
  private async _runPriority(save: boolean): Promise<string | undefined> {
    const { priority: old, chosenPriority } = this;
    const found =
      save && old
        ? await this._photos.saveAdminPhotoPriority(old, chosenPriority)
        : await this._photos.readAdminPhotoPriority(this.inputs.owner);
    if (!this._isOpen) return undefined;
    const keepsChoice = !save && this.changed;
    this._show({ priority: found, ...(!keepsChoice && { chosenPriority: found.priority }) });
    if (keepsChoice) return 'اولویت تازه دریافت شد. انتخاب خود را پیش از ثبت بررسی کنید.';
    return found.editable ? undefined : 'دسترسی ثبت اولویت عکاسی ندارید.';
  }

  /** Gives what is to be told of it, if anything. */
  private async _runPhotos(save: boolean): Promise<string | undefined> {
    const { owner, onSaved } = this.inputs;
    if (!save || !this.draft) {
      const photos = await this._photos.readAdminPhotos(owner);
      return this._isOpen ? this._applyRead(photos) : undefined;
    }
    const saved = await this._photos.saveAdminPhotos(this.draft.base, this.draft.choices);
    if (!this._isOpen) return undefined;
    this.draft = new PhotoDraft(saved);
    this._remember();
    this.notifyListeners();
    try {
      if (!onSaved) throw new Error('Nobody shows the photos');
      await onSaved(owner.productId);
      return undefined;
    } catch {
      // The shop has the change; only the gallery behind the dialog still shows the former photos.
      return 'تغییر ثبت شد. نمایش تصویر تازه به دریافت دوبارهٔ کالا نیاز دارد.';
    }
  }

  private _applyRead(photos: AdminPhotos): string | undefined {
    this.fresh = undefined;
    const { draft, _selectCurrent: selectsCurrent } = this;
    this._selectCurrent = false;
    if (!draft?.dirty) this.draft = new PhotoDraft(photos);
    else if (draft.base.revision !== photos.revision || draft.base.unified !== photos.unified) {
      this.fresh = photos;
      return undefined;
    } else draft.rebase(photos);

    const isChosen = !selectsCurrent || !photos.editable || this._choosePicture(photos);
    this._remember();
    if (!photos.editable) return 'ویرایش تصاویر این کالا برای حساب شما مجاز نیست.';
    return isChosen
      ? undefined
      : 'این تصویر برای پیش‌فرض انتخاب‌شده قابل استفاده نیست. تصویر دیگری انتخاب کنید.';
  }

  /** Makes the photo on which the dialog was opened the default; false when it can't be. */
  private _choosePicture({ photos }: AdminPhotos): boolean {
    const { panel } = this;
    const photo = [...photos.values()].find(
      ({ viewerPhotoKey }) => viewerPhotoKey === this.inputs.pictureKey,
    );
    return panel !== 'priority' && photo !== undefined && this.draft?.choose(panel, photo.id) === true;
  }

  private _remember(): void {
    if (this.allowed && this.draft) this._drafts.remember(this.inputs.owner.key, this.draft);
  }

  private _show(changes: Changes): void {
    Object.assign(this, changes);
    this.notifyListeners();
  }
}

const notProved = 'تأیید هویت کامل نشد. دوباره تلاش کنید.';

function wantsProof(error: unknown): boolean {
  return error instanceof AuthFailure && error.body.code === reauthenticationCode;
}

/** What the administrator is told of a failed reading or save. */
function noticeOf(error: unknown, save: boolean): string {
  if (wantsProof(error)) {
    return 'هویت خود را با حساب متصل گوگل تأیید کنید یا با شمارهٔ همراه دوباره وارد شوید.';
  }
  switch (error instanceof AuthFailure ? error.status : undefined) {
    case 409:
    case 412:
      return 'اطلاعات سایت تغییر کرده است. تغییرهای شما حفظ شد. نسخهٔ تازه را بررسی کنید.';
    case 401:
    case 403:
      return 'اجازهٔ کافی ندارید یا باید دوباره وارد شوید.';
    case 400:
      return 'این انتخاب معتبر نیست. اطلاعات تازه را بررسی کنید.';
    default:
      return save
        ? 'نتیجهٔ ثبت مشخص نشد. ابتدا وضعیت سایت را دوباره بخوانید.'
        : 'دریافت اطلاعات ممکن نشد. دوباره تلاش کنید.';
  }
}
