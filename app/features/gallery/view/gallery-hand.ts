/*
 * Carries out what `PhotoTouch` makes of the fingers: each act goes through `perform` to the zoom,
 * the pager or the gallery itself. A page drag runs from 'take pages' to 'turn to' or 'give pages
 * back'; a push changes `dismissMotion` until 'let go' lets it settle, back to rest or out of
 * view, where the gallery closes.
 */
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { unreachable } from '../../../base/unreachable.ts';
import type { PageDrag, PagerPosition } from '../../../toolkit/lists/pager-position.ts';
import type { PhotoAct, PhotoScene } from '../photo-gestures.ts';
import { FrameMotion } from './frame-motion.ts';
import { PhotoTouch, type PhotoTouchTarget } from './photo-touch.ts';
import type { PhotoZoom } from './photo-zoom.ts';

const settleMs = 190;

/** A gallery as the hand finds it. */
export interface HeldGallery {
  readonly zoom: PhotoZoom;
  readonly pages: PagerPosition;
  readonly images: readonly unknown[];
  readonly index: number;
  readonly controlsHidden: boolean;
  /** Nothing lies over it. */
  readonly isCurrent: boolean;
  show(index: number): void;
  toggleControls(): void;
  close(): void;
}

/** Applies the gestures on a photo to its gallery: zoom, paging, and pushing it away to close it. */
export class GalleryHand implements PhotoTouchTarget {
  /**
   * Made before the constructor's body sets `_gallery`, so `PhotoTouch` may keep this object but
   * not ask it for `zoom` or `scene` while it is being made.
   */
  readonly touch = new PhotoTouch(this);
  /** How far the gallery is pushed up or down, in points. */
  readonly dismissMotion = new ValueNotifier(0);
  private readonly _gallery: HeldGallery;
  private readonly _dismissal = new FrameMotion();
  /**
   * Present only while a drag holds the pager; without it, further drag acts do nothing.
   */
  private _pageDrag: PageDrag | undefined;

  constructor(gallery: HeldGallery) {
    this._gallery = gallery;
  }

  get zoom(): PhotoZoom {
    return this._gallery.zoom;
  }

  get scene(): Omit<PhotoScene, 'transform' | 'viewport'> {
    const { pages, images, index, controlsHidden } = this._gallery;
    return {
      screenWidth: window.innerWidth,
      controlsHidden,
      count: images.length,
      index,
      page: pages.element ? pages.page : undefined,
      pageWidth: pages.viewport,
    };
  }

  /**
   * From right to left the photo on the right is the previous one: at index 3, `by` 1 shows 2.
   */
  turnRight(by: -1 | 1): void {
    const { index, pages } = this._gallery;
    this._gallery.show(index + (pages.rightToLeft ? -by : by));
  }

  stop(): void {
    this._dismissal.stop();
  }

  perform(act: PhotoAct): void {
    const { zoom, pages, images } = this._gallery;
    switch (act.act) {
      case 'stop':
        zoom.stop();
        // Ends a running settlement as not arrived, so the gallery doesn't close, and no later
        // frame overwrites the 0 set next.
        this._dismissal.stop();
        this.dismissMotion.value = 0;
        return;
      case 'toggle controls':
        this._gallery.toggleControls();
        return;
      case 'zoom':
        zoom.zoom(act.to, act);
        return;
      case 'take pages':
        this._pageDrag = pages.drag(() => {
          this._pageDrag = undefined;
        });
        return;
      case 'drag pages':
        this._pageDrag?.by(act.by);
        return;
      case 'turn to':
        this._pageDrag?.end();
        this._pageDrag = undefined;
        void pages.animateToPage(act.page, settleMs);
        return;
      case 'give pages back':
        this._pageDrag?.cancel();
        this._pageDrag = undefined;
        // The list may have become shorter during the drag; a page past its end isn't jumped to.
        if (act.page < images.length) pages.jumpToPage(act.page);
        return;
      case 'push away':
        this.dismissMotion.value = act.by;
        return;
      case 'let go':
        void this._settleDismiss(act.dismiss);
        return;
      default:
        unreachable(act);
    }
  }

  /**
   * Goes on in the direction of the push: from -120 in a view 800 high it runs to -800, or back to
   * 0 if the gallery stays.
   */
  private async _settleDismiss(dismiss: boolean): Promise<void> {
    const from = this.dismissMotion.value;
    const to = dismiss ? Math.sign(from) * this.zoom.viewport.height : 0;
    const arrived = await this._dismissal.run(settleMs, (part) => {
      this.dismissMotion.value = from + (to - from) * part;
    });
    // A new touch during the motion, or something that now lies over the gallery, keeps it open.
    if (arrived && dismiss && this._gallery.isCurrent) this._gallery.close();
  }
}
