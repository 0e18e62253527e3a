import type { Clock, Timer } from '../../../base/clock.ts';
import type { DecodedPicture } from '../../../data/images/decoded-picture.ts';
import { ImageLoadState } from '../../../data/images/image-load-state.ts';
import type { ImageAddresses } from './image-addresses.ts';
import { ImageLayer, type ImageSource } from './image-layer.ts';

export const previewDecodeWidth = 480;
/** The full picture appears in 220 ms (`image-raster.module.css`); what lies below stays a little longer. */
const revealMs = 260;

/**
 * One progressive load of a photo: the preview first, the full picture over it. Its placeholder is what another view
 * has decoded of the photo, or the last frame of the attempt before.
 */
export class ImageAttempt {
  private readonly _images: ImageSource;
  private readonly _clock: Clock;
  private readonly _addresses: ImageAddresses;
  private readonly _onNews: () => void;
  private readonly _previewLayer: ImageLayer | undefined;
  private readonly _fullLayer: ImageLayer | undefined;
  /** The same photo in another size, decoded by another view. */
  private _preview: DecodedPicture | undefined;
  private _retainedFrame: DecodedPicture | undefined;
  private _showFull: boolean;
  private _reveal: 'waiting' | 'running' | 'done' = 'waiting';
  private _revealTimer: Timer | undefined;
  private _mayBorrow = true;
  private _hasChanged = false;

  /** Takes `lastFrame` over. `onNews` is called when there is something to take. */
  constructor(
    images: ImageSource,
    clock: Clock,
    addresses: ImageAddresses,
    start: { readonly lastFrame: DecodedPicture | undefined; readonly showFull: boolean },
    onNews: () => void,
  ) {
    const layer = (url: string | undefined, width: number) =>
      url === undefined ? undefined : new ImageLayer(images, url, width, onNews);
    this._images = images;
    this._clock = clock;
    this._addresses = addresses;
    this._onNews = onNews;
    this._previewLayer = layer(addresses.preview, previewDecodeWidth);
    this._fullLayer = layer(addresses.full, addresses.fullWidth);
    this._retainedFrame = start.lastFrame;
    this._showFull = start.showFull;
  }

  get hasAddress(): boolean {
    return this._previewLayer !== undefined || this._fullLayer !== undefined;
  }

  get hasFull(): boolean {
    return this._fullLayer !== undefined;
  }

  /** The picture at the bottom: the preview, or what stands in for it. */
  get under(): DecodedPicture | undefined {
    return this._previewLayer?.picture ?? this._preview ?? this._retainedFrame;
  }

  get full(): DecodedPicture | undefined {
    return this._fullLayer?.picture;
  }

  /** The full picture appears over the one below, which then goes. */
  get isRevealing(): boolean {
    return this._reveal === 'running';
  }

  /** What is on the screen is of an earlier attempt. */
  get retainsFrame(): boolean {
    return this._retainedFrame !== undefined;
  }

  /** The full picture is asked for. */
  get isFullActive(): boolean {
    return this.hasFull && (!this._previewLayer || this._showFull || this._preview !== undefined);
  }

  get shownStatus(): ImageLoadState {
    return (this.isFullActive ? this._fullLayer : this._previewLayer)?.status ?? ImageLoadState.loading;
  }

  /** On which it depends whether the photo counts as shown. */
  get galleryStatus(): ImageLoadState {
    return (this._fullLayer ?? this._previewLayer)?.status ?? ImageLoadState.loading;
  }

  /**
   * Takes over what has happened since the last frame, and starts what has become due; false when there is
   * nothing new to draw. With `rush` the full picture does not wait for a preview that the shop still makes.
   */
  take({ rush, isFirst = false }: { rush: boolean; isFirst?: boolean }): boolean {
    // Before a full picture a borrowed preview is as good as one's own, which then is not even loaded.
    if (this.hasFull) this._borrowPreview();
    do {
      for (const layer of [this._previewLayer, this._fullLayer]) if (layer?.take()) this._hasChanged = true;
      const phase = this._previewLayer?.status.phase;
      const isPreviewDone = phase === 'ready' || phase === 'failed' || (rush && phase === 'preparing');
      if ((isPreviewDone || this.full) && !this._showFull) this._showFull = this._hasChanged = true;
    } while (this._startLayers());
    this._borrowPreview();

    if (this._previewLayer?.picture) {
      this._replaceRetained(undefined);
      if (!this.hasFull) this._replacePreview(undefined);
    }
    if (this.full && this._reveal === 'waiting') this._revealFull(isFirst);
    const hasChanged = this._hasChanged;
    this._hasChanged = false;
    return hasChanged;
  }

  /** The addresses in transfer have news, perhaps of this photo. */
  follow(): void {
    this._previewLayer?.follow();
    this._fullLayer?.follow();
  }

  /** Other views have decoded something, perhaps this photo. */
  followPreviews(): void {
    if (this._hasOwnPicture) return;
    this._mayBorrow = true;
    this._onNews();
  }

  /** What was taken has been drawn. */
  publish(): void {
    this._previewLayer?.publish();
    this._fullLayer?.publish();
  }

  dispose(): void {
    this._revealTimer?.cancel();
    this._previewLayer?.stop();
    this._fullLayer?.stop();
    this._replacePreview(undefined);
    this._replaceRetained(undefined);
  }

  private get _hasOwnPicture(): boolean {
    return this._previewLayer?.picture !== undefined || this.full !== undefined;
  }

  private _borrowPreview(): void {
    if (!this._mayBorrow) return;
    this._mayBorrow = false;
    if (this._hasOwnPicture) return;
    const { sources, boxWidth } = this._addresses;
    const found = this._images.previews.nearest(sources, boxWidth);
    if (!found) return;
    if (found.sharesWith(this._preview)) {
      found.release();
      return;
    }
    this._replacePreview(found);
    this._hasChanged = true;
  }

  /** True when a picture was decoded already, which may make the next one due. */
  private _startLayers(): boolean {
    const { isFullActive } = this;
    const isFullAtHand = isFullActive && this._fullLayer?.start();
    if (this._reveal !== 'waiting') return false;
    if (isFullActive && this._preview) {
      this._previewLayer?.stop();
      return isFullAtHand === true;
    }
    return this._previewLayer?.start() === true || isFullAtHand === true;
  }

  private _revealFull(isFirst: boolean): void {
    // What nobody has seen yet needs no fading.
    if (isFirst && !this._retainedFrame) {
      this._finishReveal();
      return;
    }
    this._reveal = 'running';
    this._revealTimer = this._clock.after(revealMs, () => {
      this._finishReveal();
      this._onNews();
    });
  }

  private _finishReveal(): void {
    this._reveal = 'done';
    this._hasChanged = true;
    this._previewLayer?.stop();
    this._replacePreview(undefined);
    this._replaceRetained(undefined);
  }

  private _replacePreview(next: DecodedPicture | undefined): void {
    this._preview?.release();
    this._preview = next;
  }

  private _replaceRetained(next: DecodedPicture | undefined): void {
    this._retainedFrame?.release();
    this._retainedFrame = next;
  }
}
