/*
 * Builds the lists of actions for gallery photos and carries out what is chosen from them. The
 * hook at the end gathers the gallery state, the page and services of the hub into one object,
 * which is then asked for a list whenever one is needed. What a list holds depends on the moment:
 * whether the photo has a target and a public product, whether its loading can be retried and
 * whether a card export is running. Retry, card and report entries of the photo menu go through
 * state.onPhoto with the place they were built for, while the view entries act on the gallery as a
 * whole.
 */
import { useMemo } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import { objectLinkActions, type ZvObjectAction } from '../../../design/objects/object-action.tsx';
import { usePhotoServices } from '../../../design/photos/photo-scope.tsx';
import { pageLook } from '../../../design/theme/page-look.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useNativeFeedback } from '../../../design/use-view-context.tsx';
import type { ViewContext } from '../../../design/view-context.ts';
import type { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useDevice } from '../../../toolkit/device.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { photoAdminActions } from '../../administration/view/photo-admin-actions.tsx';
import { GalleryCardExport } from '../../share-card/gallery-card-export.ts';
import { GalleryReportDraft } from '../gallery-report-draft.ts';
import type { SendReport } from '../photo-report.ts';
import { CardExports, saveQuestion } from './card-exports.ts';
import { GalleryPhotoReport } from './gallery-photo-report.tsx';
import { PhotoFavorites } from './photo-favorites.ts';
import type { ProductGalleryState } from './product-gallery-state.ts';

/** Everything that the gallery offers to do with its photos. */
export class GalleryPhotoActions {
  readonly favorites: PhotoFavorites;
  readonly exports: CardExports;
  private readonly _parts: PhotoActionParts;
  /**
   * Keyed by product and picture, so that a report dialog opened again for the same photo gets the
   * draft it had before. The drafts live as long as this object.
   */
  private readonly _drafts = new Map<string, GalleryReportDraft>();

  constructor(parts: PhotoActionParts) {
    this._parts = parts;
    this.favorites = parts.favorites;
    this.exports = parts.exports;
  }

  /** What can be done with the photo at a place, as it is now. */
  actions(index: number, { thumbnail = false } = {}): readonly ZvObjectAction[] {
    const { state, context, adminActions } = this._parts;
    const image = state.images[index];
    // A place beyond the end of the list, such as one kept from before photos were removed, gives
    // an empty menu.
    if (!image) return [];
    const target = state.targetOf(image);
    const card = target && state.publicProduct(target.productId);
    // Begun while the list is built, and shared by the admin actions and the wrapped ones. Begun
    // at the moment of choosing, it would date from the choice and not from the menu the shopper
    // was looking at.
    const isStill = state.watch(index);
    const onPhoto = (action: () => void) => () => state.onPhoto(index, isStill, action);
    const offered: ZvObjectAction[] = [];
    // The empty action leaves the whole effect to state.onPhoto, which is given the place of the
    // thumbnail.
    if (thumbnail)
      offered.push({ label: 'نمایش تصویر', icon: 'image', onSelected: onPhoto(() => undefined) });
    // Comes before the check for a target further down, because the admin actions accept a missing
    // card and a missing target.
    offered.push(...adminActions(isStill, card, target));
    if (target) offered.push(this._favoriteAction(target));
    if (!thumbnail) offered.push(...this._viewActions());
    if (state.handle(index).canRetry) {
      // The handle is asked for again when the entry is chosen, so the retry goes to the handle
      // that the place has by then.
      const retry = onPhoto(() => state.handle(index).retry());
      offered.push({ label: 'تلاش دوباره برای تصویر', icon: 'refresh', onSelected: retry });
    }
    // From here on each entry needs the target, for its share link or for its keys. A photo
    // without one keeps what was gathered so far.
    if (!target) return offered;
    // Both card entries vanish while an export is running, so this menu does not offer to start a
    // second one beside it.
    if (card && !this.exports.exporting) {
      const save = onPhoto(() => void this.exports.saveCard(target, card));
      const share = onPhoto(() => void this.exports.exportCard(target, card, { save: false }));
      offered.push({ label: 'دریافت کارت کالا', icon: 'download', onSelected: save });
      offered.push({ label: 'اشتراک کارت کالا', icon: 'share', onSelected: share });
    }
    // A text of nothing but blanks counts as none. For an alt of two spaces the link carries the
    // product's name.
    const name = image.alt.trim() === '' ? state.product.name : image.alt;
    offered.push(...objectLinkActions(context, target.shareUrl.toString(), name));
    const report = onPhoto(() => this.showReport(target));
    offered.push({ label: 'گزارش اشکال تصویر', icon: 'flag', onSelected: report });
    return offered;
  }

  /** The same under a resting finger, which may be moving the photo instead. */
  readonly heldActions = (index: number): readonly ZvObjectAction[] =>
    this._parts.state.hand.touch.isUnderWay ? [] : this.actions(index);

  /** The ways out of the application that the share button offers. */
  shareActions(target: GalleryPhotoTarget, card: Product | undefined): readonly ZvObjectAction[] {
    const { state, context } = this._parts;
    const links = objectLinkActions(context, target.shareUrl.toString(), state.product.name);
    // Without a public product there is nothing to draw a card from, and during an export no other
    // is offered. The plain links remain in both cases.
    if (!card || this.exports.exporting) return links;
    const save = () => void this.exports.saveCard(target, card);
    const share = () => void this.exports.exportCard(target, card, { save: false });
    return [
      { label: 'ذخیرهٔ کارت در تصاویر', icon: 'save', onSelected: save },
      { label: 'اشتراک کارت کالا', icon: 'image', onSelected: share },
      ...links,
    ];
  }

  /** Marks a photo, or takes the mark away. */
  readonly toggleFavorite = async ({ pictureKey }: GalleryPhotoTarget): Promise<void> => {
    const { state, context, feedback } = this._parts;
    // The target may come from a menu that was open while the photos changed. If no image has this
    // picture key any more, the method ends without feedback and without touching the favorites.
    if (!state.images.some((image) => state.targetOf(image)?.pictureKey === pictureKey)) return;
    feedback();
    // A true result means there is nothing left to say, and any other outcome that resolves falls
    // through to the error toast. The feedback has been given before this wait, so a slow save
    // does not delay it.
    if (await this.favorites.toggle(pictureKey, () => state.isShown)) return;
    ZvToast.show(context, 'ذخیرهٔ نشان تصویر انجام نشد.', { kind: 'error' });
  };

  /** Lets the shopper tell what is wrong with the photo that is shown. */
  readonly showReport = (target: GalleryPhotoTarget): void => {
    const { state, stack, feedback, sendReport } = this._parts;
    // The product is part of the key, so two products that share a picture keep separate drafts.
    const key = `${target.productId}/${target.pictureKey}`;
    let draft = this._drafts.get(key);
    if (!draft) this._drafts.set(key, (draft = new GalleryReportDraft()));
    // The preview is taken from the photo in view and not from the target, so callers must pass
    // the target of that photo. The photo menu goes through onPhoto before it calls this.
    const report = { target, previewUrl: state.image.thumbnailUrl, draft, send: sendReport };
    feedback();
    void showDialog(stack, { view: () => <GalleryPhotoReport {...report} /> });
  };

  /** How the mark of a photo is called and drawn. */
  favoriteLook({ pictureKey }: GalleryPhotoTarget) {
    // Asked anew on each call, so a list that was built before a toggle still carries the old
    // label and icon.
    return this.favorites.has(pictureKey)
      ? ({ label: 'حذف از تصاویر دلخواه', icon: 'bookmark-fill' } as const)
      : ({ label: 'افزودن به تصاویر دلخواه', icon: 'bookmark' } as const);
  }

  /**
   * The label names what a press would do, not how things stand: while the gallery is immersive,
   * it offers the way out.
   */
  immersiveLook() {
    return this._parts.state.immersive
      ? ({ label: 'خروج از تمام‌صفحه', icon: 'fullscreen_exit' } as const)
      : ({ label: 'تمام‌صفحه', icon: 'fullscreen' } as const);
  }

  /**
   * The promise can be dropped here because toggleFavorite itself tells the shopper when saving
   * did not succeed.
   */
  private _favoriteAction(target: GalleryPhotoTarget): ZvObjectAction {
    return { ...this.favoriteLook(target), onSelected: () => void this.toggleFavorite(target) };
  }

  /**
   * Fitting sets the zoom to 1, as the key 0 does. The steps of 0.5 go through zoomControl,
   * whereas the keys set a new zoom target directly.
   */
  private _viewActions(): readonly ZvObjectAction[] {
    const { state } = this._parts;
    return [
      { ...this.immersiveLook(), onSelected: state.toggleImmersive },
      { label: 'اندازهٔ متناسب', icon: 'fit_screen', onSelected: () => state.zoom.zoom(1) },
      { label: 'اندازهٔ اصلی (۱:۱)', icon: 'view_real_size', onSelected: state.actualSize },
      { label: 'بزرگ‌نمایی', icon: 'zoom_in', onSelected: () => state.zoomControl(0.5) },
      { label: 'کوچک‌نمایی', icon: 'zoom_out', onSelected: () => state.zoomControl(-0.5) },
    ];
  }
}

/**
 * What the actions lean on, handed in from outside so that the class itself uses no hooks.
 */
interface PhotoActionParts {
  readonly state: ProductGalleryState;
  readonly context: ViewContext;
  readonly stack: PageStackController;
  readonly favorites: PhotoFavorites;
  readonly exports: CardExports;
  readonly feedback: () => void;
  readonly sendReport: SendReport;
  /**
   * Both the product and the target may be undefined; an implementation must cope with a photo
   * that has neither.
   */
  readonly adminActions: (
    isStill: () => boolean,
    product: Product | undefined,
    target: GalleryPhotoTarget | undefined,
  ) => readonly ZvObjectAction[];
}

/** The actions of one gallery, for as long as it is open. */
export function useGalleryPhotoActions(
  state: ProductGalleryState,
  context: PageContext,
): GalleryPhotoActions {
  const hub = useAppState();
  const device = useDevice();
  const { images } = usePhotoServices();
  const phone = useNativeFeedback();
  // A change in one of the dependencies makes a new object, and with it new drafts, favorites and
  // exports. The state and the context therefore have to stay the same objects while the gallery
  // is open, or an unfinished report would lose its draft.
  return useMemo(() => {
    const { stack } = context;
    const { channels } = hub.platform;
    return new GalleryPhotoActions({
      state,
      context,
      stack,
      favorites: new PhotoFavorites(hub.repository.preferences),
      exports: new CardExports({
        shown: state,
        context,
        cards: new GalleryCardExport({ images, channels, device }),
        phone,
        // A function, so that the brightness is read when a card needs it and not when the gallery
        // opens.
        brightness: () => pageLook().brightness,
        ask: () =>
          showDialog<boolean>(stack, {
            // The answer travels as the result of the route: close(true) makes the promise of
            // showDialog yield true.
            view: (route) => <SaveQuestion answer={(save) => route.close(save)} />,
          }),
      }),
      feedback: () => hub.feedback('select'),
      sendReport: (report) => hub.repository.galleryReport(report),
      // Wrapped so that the admin actions get just what they need of the state: a way to say whose
      // photos have changed.
      adminActions: (isStill, product, target) =>
        photoAdminActions(hub.auth, context, isStill, (id) => state.photosChanged(id), product, target),
    });
  }, [state, context, hub, device, images, phone]);
}

/**
 * The buttons do not close the dialog themselves. It goes away because answer closes the route, so
 * a caller has to pass a function that does so.
 */
function SaveQuestion({ answer }: { answer: (save: boolean) => void }) {
  const { title, message, confirmLabel, cancelLabel } = saveQuestion;
  return (
    <AlertDialog
      icon={<Icon name="save" />}
      title={title}
      actions={
        <>
          <Button variant="text" onClick={() => answer(false)}>
            {cancelLabel}
          </Button>
          <Button onClick={() => answer(true)}>{confirmLabel}</Button>
        </>
      }
    >
      {message}
    </AlertDialog>
  );
}
