import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import type { ProductOpener, ProductStory } from '../product-story.ts';

export interface StoryViewerParts {
  readonly stories: readonly ProductStory[];
  readonly index: number;
  readonly openProduct: ProductOpener;
  readonly clock: Clock;
  /** The viewer is on top and the application in front: another page may open over it. */
  readonly mayPresent: () => boolean;
  /** Ends when the page that has opened hides the viewer, or has gone. */
  readonly hidden: () => Promise<void>;
}

/** A photo in the viewer. */
export interface StoryPhoto {
  readonly url: string;
  readonly fullUrl: string;
  /** Its width by its height. */
  readonly ratio: number;
  readonly label: string;
}

/** The view model of the viewer: which story and photo is shown, and the way to the product. */
export class StoryViewerState extends ChangeNotifier {
  private readonly _parts: StoryViewerParts;
  private _index: number;
  private _photoIndex = 0;
  private _isOpening = false;
  private _error: string | undefined;

  constructor(parts: StoryViewerParts) {
    super();
    this._parts = parts;
    this._index = parts.index;
  }

  get story(): ProductStory | undefined {
    return this._parts.stories[this._index];
  }

  get photoIndex(): number {
    return this._photoIndex;
  }

  get isOpening(): boolean {
    return this._isOpening;
  }

  /** Why the product did not open. */
  get error(): string | undefined {
    return this._error;
  }

  /** Goes on to the next story of this moment, in either direction. */
  move(step: 1 | -1): void {
    if (this._isOpening || !this._isVisible(this._index)) return;
    let next = this._index + step;
    while (next in this._parts.stories && !this._isVisible(next)) next += step;
    if (!(next in this._parts.stories)) return;
    this._index = next;
    this._photoIndex = 0;
    this._error = undefined;
    this.notifyListeners();
  }

  turnPhoto(step: 1 | -1): void {
    const next = this._photoIndex + step;
    if (this._isOpening || next < 0 || next > (this.story?.frames.length ?? 0)) return;
    this._photoIndex = next;
    this.notifyListeners();
  }

  /** Opens the story's product over the viewer, unless the shopper has gone on or away meanwhile. */
  async open(): Promise<void> {
    const { story } = this;
    if (this._isOpening || !story || !this._isVisible(this._index)) return;
    const { productId } = story;
    this._isOpening = true;
    this._error = undefined;
    this.notifyListeners();
    try {
      const present = await this._parts.openProduct(productId);
      const isWanted = this.story?.productId === productId && this._isVisible(this._index);
      if (isWanted && this._parts.mayPresent()) {
        present();
        await this._parts.hidden();
      }
    } catch {
      this._error = 'باز کردن محصول ممکن نشد. دوباره تلاش کنید.';
    }
    this._isOpening = false;
    this.notifyListeners();
  }

  private _isVisible(index: number): boolean {
    return this._parts.stories[index]?.visibleAt(this._parts.clock.now()) === true;
  }
}

/** The reviewed photo first, as the shop has framed it, then the further ones. */
export function storyPhoto({ image, artwork, frames, title }: ProductStory, index: number): StoryPhoto {
  const frame = frames[index - 1];
  if (frame !== undefined) return { url: frame, fullUrl: frame, ratio: 1, label: title };
  return {
    url: artwork?.thumbnailUrl ?? image.thumbnailUrl,
    fullUrl: artwork?.fullUrl ?? image.url,
    ratio: artwork ? artwork.width / artwork.height : 1,
    label: image.alt || title,
  };
}
