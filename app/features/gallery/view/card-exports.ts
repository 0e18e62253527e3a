/*
 * Leads a card from the shopper's consent through making it to the phone's pictures or the share
 * sheet. `saveCard` asks and then goes through `exportCard`, which holds the lock, shows the toast
 * and turns failures into messages, while `_export` does the steps themselves. After a wait the
 * state in `ShownPhoto` is read again, since the shopper may have turned to another photo or left.
 */
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { StateError } from '../../../base/errors.ts';
import type { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import type { Brightness } from '../../../design/theme/theme.ts';
import { ZvToast, type ZvToastHandle } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import type { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import type { Product } from '../../../domain/product.ts';
import { HostError, NoHandlerError } from '../../../platform/platform.ts';
import { GalleryCardExport } from '../../share-card/gallery-card-export.ts';

/** What the gallery shows at this moment. */
export interface ShownPhoto {
  /**
   * These are read again after waits, so they must give the present state and not a copy from the
   * start.
   */
  readonly isShown: boolean;
  readonly target: GalleryPhotoTarget | undefined;
  readonly selectedPhotoOwner: number;
  publicProduct(id: number): Product | undefined;
}

export const saveQuestion = {
  title: 'دریافت کارت کالا',
  message: 'کارت این کالا با تصویر انتخاب‌شده در پوشهٔ تصاویر ذخیره شود؟',
  confirmLabel: 'ذخیرهٔ کارت',
  cancelLabel: 'انصراف',
} as const;

/** One toast tells how far a card is. */
const toastKey = 'gallery-card';

/** Makes a card of the photo that is shown, and saves or shares it: one at a time, and only while that photo stays. */
export class CardExports extends ChangeNotifier {
  private readonly _shown: ShownPhoto;
  private readonly _context: ViewContext;
  private readonly _cards: Pick<GalleryCardExport, 'render' | 'save' | 'share'>;
  private readonly _phone: Pick<ZvNativeFeedback, 'confirm'>;
  private readonly _ask: () => Promise<boolean | undefined>;
  private readonly _brightness: () => Brightness;
  /**
   * Changed only through `_setExporting`, so that listeners hear of it.
   */
  private _exporting = false;

  /** `ask` puts the question itself when the phone can't. */
  constructor(parts: {
    shown: ShownPhoto;
    context: ViewContext;
    cards: Pick<GalleryCardExport, 'render' | 'save' | 'share'>;
    phone: Pick<ZvNativeFeedback, 'confirm'>;
    ask: () => Promise<boolean | undefined>;
    /** A card looks like the page from which it comes. */
    brightness: () => Brightness;
  }) {
    super();
    this._shown = parts.shown;
    this._context = parts.context;
    this._cards = parts.cards;
    this._phone = parts.phone;
    this._ask = parts.ask;
    this._brightness = parts.brightness;
  }

  get exporting(): boolean {
    return this._exporting;
  }

  /** Saves a card among the phone's pictures, if the shopper agrees. */
  async saveCard(target: GalleryPhotoTarget, { id }: Product): Promise<void> {
    // This spares a needless question. The lock isn't taken while the question stands, so
    // `exportCard` checks it once more.
    if (this._exporting) return;
    // Only a missing answer leads on to `_ask`; false from the phone stops here.
    const answer =
      (await this._phone.confirm(this._context, { ...saveQuestion, icon: 'download' })) ??
      (await this._ask());
    if (answer !== true || !this._shown.isShown) return;
    // The product is looked up anew after the question, and must still be the one that was asked
    // about.
    const product = this._shown.publicProduct(target.productId);
    if (product?.id === id) await this.exportCard(target, product, { save: true });
  }

  /** Makes the card; then it is saved, or handed to the share sheet. */
  async exportCard(target: GalleryPhotoTarget, product: Product, { save }: { save: boolean }): Promise<void> {
    const shown = this._shown;
    // No wait may come between this check and taking the lock, or two calls could both pass.
    if (this._exporting || !shown.isShown || !this._isStill(target)) return;
    this._setExporting(true);
    const loading = ZvToast.show(this._context, 'در حال آماده‌سازی کارت کالا…', {
      kind: 'loading',
      key: toastKey,
    });
    try {
      await this._export(target, product, save, loading);
    } catch (error) {
      if (shown.isShown) ZvToast.show(this._context, failureOf(error), { kind: 'error', key: toastKey });
    }
    // Covers a gallery that was left at any step, also after a failure, for which no other toast
    // has then replaced this one.
    if (!shown.isShown) loading?.dismiss();
    // A failed step ends in the `catch` above, so the lock is released after it too and the caller
    // sees no rejection.
    this._setExporting(false);
  }

  private async _export(
    target: GalleryPhotoTarget,
    product: Product,
    save: boolean,
    loading: ZvToastHandle | undefined,
  ): Promise<void> {
    const shown = this._shown;
    const bytes = await this._cards.render(product, target, this._brightness());
    // The shopper has gone on to something else: nothing of this photo is written or shared.
    if (!shown.isShown || !this._isStill(target) || !shown.publicProduct(target.productId)) {
      loading?.dismiss();
      return;
    }
    const name = GalleryCardExport.filename(product.id);
    if (!save) {
      // The toast goes before the sheet comes. What `share` answers isn't used, so no message
      // follows unless it throws.
      loading?.dismiss();
      await this._cards.share(bytes, name, product.name);
      return;
    }
    const folder = await this._cards.save(bytes, name);
    // The picture is already written here; only the word of it is left out, and `exportCard` takes
    // the loading toast away.
    if (!shown.isShown) return;
    if (folder === undefined) throw new StateError('The Pictures write did not finish.');
    ZvToast.show(this._context, `کارت در پوشهٔ ${folder} ذخیره شد.`, { kind: 'success', key: toastKey });
  }

  /**
   * Compares by content, since the same photo may be described by another object. The product
   * selected must also be the one to which the target belongs.
   */
  private _isStill({ productId, pictureKey, source }: GalleryPhotoTarget): boolean {
    const { target, selectedPhotoOwner } = this._shown;
    return (
      target?.pictureKey === pictureKey &&
      target.source.toString() === source.toString() &&
      selectedPhotoOwner === productId
    );
  }

  /**
   * The field is set first, so that a listener reads the new value.
   */
  private _setExporting(exporting: boolean): void {
    this._exporting = exporting;
    this.notifyListeners();
  }
}

/**
 * The missing permission comes as a `HostError` too, so it has to be tested before the general
 * case.
 */
function failureOf(error: unknown): string {
  if (error instanceof HostError && error.code === 'gallery_card_permission')
    return 'برای ذخیرهٔ کارت، دسترسی به پوشهٔ تصاویر را تأیید کنید.';
  if (error instanceof HostError || error instanceof NoHandlerError)
    return 'عملیات کارت کالا انجام نشد. دوباره تلاش کنید.';
  return 'کارت کالا آماده نشد. بارگذاری تصویر را بررسی کنید و دوباره تلاش کنید.';
}
