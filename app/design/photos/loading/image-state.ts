import { ChangeNotifier, type Listenable } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import { isOneOf } from '../../../base/is-one-of.ts';
import type { DecodedPicture } from '../../../data/images/decoded-picture.ts';
import { ImageLoadState } from '../../../data/images/image-load-state.ts';
import type { Place } from '../../../toolkit/pages/view-place.ts';
import type { GalleryImage, GalleryImageHandle } from './gallery-image-handle.ts';
import { GalleryRetry } from './gallery-retry.ts';
import { imageAddresses, isPictureAddress } from './image-addresses.ts';
import { ImageAttempt } from './image-attempt.ts';
import type { ImageSource } from './image-layer.ts';
import { isPermanentRefusal } from './permanent-refusal.ts';

export interface ImageInputs {
  readonly url: string | undefined;
  readonly fullUrl: string | undefined;
  readonly extraUrls: readonly string[];
  /** Of the view, in points. */
  readonly width: number | undefined;
  readonly retentionKey: string | undefined;
  readonly gallery: boolean;
  readonly card: boolean;
  readonly active: boolean;
  readonly reconnect: Listenable | undefined;
  readonly handle: GalleryImageHandle | undefined;
  readonly place: Place & Listenable;
  readonly pixelRatio: number;
}

export interface ImageServices {
  readonly images: ImageSource;
  readonly clock: Clock;
  readonly afterFrame: (action: () => void) => () => void;
}

/**
 * The view model of a photo on the screen: what there is to draw, what to say about it, and the next attempt after a
 * failure. Listeners hear of it once a frame at most, and only when there is something new to draw.
 */
export class ZvImageState extends ChangeNotifier implements GalleryImage {
  private readonly _services: ImageServices;
  private readonly _retries: GalleryRetry;
  private _inputs: ImageInputs | undefined;
  private _attempt: ImageAttempt | undefined;
  private _attempts = 0;
  private _retried = false;
  private _callOffStep: (() => void) | undefined;
  private _stopListening: (() => void) | undefined;
  private readonly _startsWithAddress: boolean;

  /** `urls` are those of the first `update`, so that the first drawing is right. */
  constructor(services: ImageServices, urls: readonly (string | undefined)[] = []) {
    super();
    this._services = services;
    this._startsWithAddress = urls.some(isPictureAddress);
    this._retries = new GalleryRetry(
      services.clock,
      (options) => this._retryGallery(options),
      () => this.notifyListeners(),
    );
  }

  /** How many have begun. */
  get attempts(): number {
    return this._attempts;
  }

  get hasAddress(): boolean {
    return this._attempt?.hasAddress ?? this._startsWithAddress;
  }

  /** The picture at the bottom, until the full one has covered it. */
  get under(): DecodedPicture | undefined {
    return this._attempt?.under;
  }

  get full(): DecodedPicture | undefined {
    return this._attempt?.full;
  }

  /** The full picture is appearing over the other one. */
  get isRevealing(): boolean {
    return this._attempt?.isRevealing ?? false;
  }

  get hasContent(): boolean {
    return this.full !== undefined || this.under !== undefined;
  }

  /** A full picture belongs to the photo, whether it has come or not. */
  get hasFull(): boolean {
    return this._attempt?.hasFull ?? false;
  }

  get isFullActive(): boolean {
    return this._attempt?.isFullActive ?? false;
  }

  /** How far the picture is that the shopper waits for. */
  get status(): ImageLoadState {
    return this._attempt?.shownStatus ?? ImageLoadState.loading;
  }

  /** The photo is there as it should be, and nothing else. */
  get isComplete(): boolean {
    return this.status.phase === 'ready' && !this._attempt?.retainsFrame;
  }

  /** A sharper picture is on its way to the one that can be seen. */
  get isSharpening(): boolean {
    return this.isFullActive && this.hasContent && !isOneOf(this.status.phase, 'loading', 'ready', 'failed');
  }

  /** The present attempt follows a failed one. */
  get isRetried(): boolean {
    return this._retried;
  }

  /** Until the next attempt; nothing when none is being waited for. */
  get retrySeconds(): number | undefined {
    return this._retries.seconds;
  }

  /** The photo has failed, and no further attempt is made for the shopper, or only much later. */
  get isLeftToShopper(): boolean {
    return this.canRetry && (this._retries.isExhausted || this._hasFailedForGood);
  }

  get canRetry(): boolean {
    return this._galleryStatus.phase === 'failed';
  }

  get rasterSize(): GalleryImage['rasterSize'] {
    const picture = this.full ?? this.under;
    return picture && { width: picture.width, height: picture.height };
  }

  /** Follows the view's inputs; called before the frame that shows them is drawn. */
  update(inputs: ImageInputs): void {
    const before = this._inputs;
    this._inputs = inputs;
    if (before?.handle !== inputs.handle) {
      before?.handle?.detach(this);
      inputs.handle?.attach(this);
    }
    if (before?.place !== inputs.place || before?.reconnect !== inputs.reconnect) this._unlisten();

    const { url, fullUrl, retentionKey } = inputs;
    const isSameAddress = before?.url === url && before?.fullUrl === fullUrl;
    const isSameKey = before?.retentionKey === retentionKey;
    // Under a new key the photo is still the same when it has come, or will come, from the same addresses.
    if (!this._attempt || !isSameAddress || (!isSameKey && this._attempt.retainsFrame)) {
      this._retried = false;
      this._begin(inputs, { keepFrame: retentionKey !== undefined && isSameKey });
    } else if (before?.active !== inputs.active) {
      this._followPlace();
      this._step();
    }
    this._listenWhileLoading();
  }

  /** The view is gone; `update` brings it back. */
  release(): void {
    this._inputs?.handle?.detach(this);
    this._inputs = undefined;
    this._unlisten();
    this._end();
    this._retries.begin({ keepBudget: false });
  }

  /** Another attempt after a failure, outside galleries. */
  readonly retry = (): void => {
    if (!this._inputs) return;
    this._retried = true;
    this._begin(this._inputs, { keepFrame: this._inputs.retentionKey !== undefined });
  };

  /** Another attempt in a gallery, also after a refusal that is final. */
  readonly retryNow = (): void => this._retryGallery({ freshBudget: true, isManual: true });

  /** How far the photo is as a whole: with a full picture it hangs on that one. */
  private get _galleryStatus(): ImageLoadState {
    return this._attempt?.galleryStatus ?? ImageLoadState.loading;
  }

  private get _hasFailedForGood(): boolean {
    return isPermanentRefusal(this._galleryStatus.status);
  }

  /** Somebody is looking: only then are failed photos asked for again. */
  private get _isEligible(): boolean {
    if (!this._inputs) return false;
    const { gallery, active, place } = this._inputs;
    return gallery && active && place.mayAnimate && place.applicationState === 'resumed';
  }

  private _begin(
    inputs: ImageInputs,
    { keepFrame, keepBudget = false, showFull = false }: BeginOptions,
  ): void {
    const isAnother = this._attempt !== undefined;
    this._attempts++;
    const lastFrame = keepFrame ? (this.full ?? this.under)?.clone() : undefined;
    this._end();
    this._retries.begin({ keepBudget });
    const { images, clock } = this._services;
    const start = { lastFrame, showFull };
    this._attempt = new ImageAttempt(images, clock, imageAddresses(inputs), start, this._scheduleStep);
    this._step({ isFirst: true });
    if (isAnother) this.notifyListeners();
  }

  private _end(): void {
    this._callOffStep?.();
    this._callOffStep = undefined;
    this._attempt?.dispose();
    this._attempt = undefined;
  }

  private readonly _scheduleStep = (): void => {
    this._callOffStep ??= this._services.afterFrame(() => {
      this._callOffStep = undefined;
      this._attempt?.publish();
      this._step();
    });
  };

  /** Shows what has happened since the last frame. `isFirst`: nothing of this attempt has been drawn yet. */
  private _step({ isFirst = false } = {}): void {
    const before = isFirst ? ImageLoadState.loading : this._galleryStatus;
    const { gallery = false, card = false, active = false } = this._inputs ?? {};
    if (!this._attempt?.take({ rush: gallery && active && !card, isFirst })) return;
    const status = this._galleryStatus;
    if (status.phase === 'ready') this._retried = false;
    if (gallery && status !== before) {
      this._retries.begin({ keepBudget: status.phase !== 'ready' });
      if (status.phase === 'failed') {
        this._retried = true;
        this._retries.noteFailure();
        this._scheduleRetry();
      }
    }
    this._scheduleStep();
    this._listenWhileLoading();
    this.notifyListeners();
  }

  private _scheduleRetry(): void {
    if (this._isEligible && this.canRetry && !this._hasFailedForGood) this._retries.schedule();
  }

  private _retryGallery({
    freshBudget,
    isManual = false,
  }: {
    freshBudget: boolean;
    isManual?: boolean;
  }): void {
    if (!this._inputs || !this._isEligible || !this.canRetry) return;
    if (this._hasFailedForGood && !isManual) return;
    this._begin(this._inputs, { keepFrame: true, keepBudget: !freshBudget, showFull: true });
  }

  /** Nobody looks at the photo any more, or somebody does again. */
  private readonly _followPlace = (): void => {
    if (!this._isEligible) {
      if (this._retries.abandonCountdown()) this.notifyListeners();
    } else if (this.canRetry) {
      if (this._retries.isOverdue) this._retryGallery({ freshBudget: true });
      else this._scheduleRetry();
      this.notifyListeners();
    }
  };

  private readonly _followConnection = (): void => {
    if (!this.canRetry || this._hasFailedForGood) return;
    if (!this._inputs?.gallery) {
      this.retry();
      return;
    }
    this._retries.noteOverdue();
    this._retryGallery({ freshBudget: true });
  };

  /** A photo that is there has nothing more to hear, so that a long list of them costs nothing. */
  private _listenWhileLoading(): void {
    if (!this._inputs || !this.hasAddress || this._galleryStatus.phase === 'ready') {
      this._unlisten();
      return;
    }
    if (this._stopListening) return;
    const { transfers, previews } = this._services.images;
    const { gallery, place, reconnect } = this._inputs;
    const sources: [Listenable | undefined, () => void][] = [
      [transfers, () => this._attempt?.follow()],
      [previews, () => this._attempt?.followPreviews()],
      [gallery ? place : undefined, this._followPlace],
      [reconnect, this._followConnection],
    ];
    for (const [source, listener] of sources) source?.addListener(listener);
    this._stopListening = () => {
      for (const [source, listener] of sources) source?.removeListener(listener);
    };
  }

  private _unlisten(): void {
    this._stopListening?.();
    this._stopListening = undefined;
  }
}

interface BeginOptions {
  /** What is on the screen stays there until the new attempt has a picture. */
  readonly keepFrame: boolean;
  readonly keepBudget?: boolean;
  readonly showFull?: boolean;
}
