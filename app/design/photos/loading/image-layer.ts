import type { DecodedPicture } from '../../../data/images/decoded-picture.ts';
import { type ImageLoadPhase, ImageLoadState } from '../../../data/images/image-load-state.ts';
import type { PublicImageProvider, PublicImages } from '../../../data/images/public-images.ts';

export type ImageSource = Pick<PublicImages, 'transfers' | 'previews' | 'publicImageProvider'>;

const underWay: readonly ImageLoadPhase[] = ['waitingHeaders', 'preparing', 'transferring'];

/**
 * The request for one address of a photo. Its events are batched until `take` is called, so that a view is drawn once
 * a frame at most.
 */
export class ImageLayer {
  readonly url: string;
  private readonly _width: number;
  private readonly _images: ImageSource;
  private readonly _provider: PublicImageProvider;
  private readonly _onNews: () => void;
  private _status = ImageLoadState.loading;
  private _news: ImageLoadState | undefined;
  private _picture: DecodedPicture | undefined;
  private _arrived: DecodedPicture | undefined;
  private _isAsked = false;
  /** As long as there is no answer. */
  private _request: AbortController | undefined;
  /** How an earlier transfer of the address ended, which says nothing about this request. */
  private _earlier: ImageLoadState | undefined;
  private _isPublished = false;

  /** Decodes at most `width` pixels wide. `onNews` is called when there is something to take. */
  constructor(images: ImageSource, url: string, width: number, onNews: () => void) {
    this.url = url;
    this._width = width;
    this._images = images;
    this._provider = images.publicImageProvider(url);
    this._onNews = onNews;
  }

  get status(): ImageLoadState {
    return this._status;
  }

  /** Belongs to the layer. */
  get picture(): DecodedPicture | undefined {
    return this._picture;
  }

  /** Asks for the picture, once. True when it is decoded already and can be taken at once. */
  start(): boolean {
    if (this._isAsked) return false;
    this._isAsked = true;
    this._arrived = this._provider.available(this._width);
    if (!this._arrived) this._load();
    return this._arrived !== undefined;
  }

  /** Something has happened to one of the addresses in transfer, perhaps to this one. */
  follow(): void {
    const state = this._images.transfers.state(this.url);
    if (!state || state === this._earlier || state.phase === 'ready' || state.phase === 'failed') return;
    if (this._request) {
      this._note(state);
    } else if (this._latest.phase === 'failed' && state.phase === 'waitingHeaders') {
      // Another view asks for the same picture again. Its answer is good for this one too.
      this._isAsked = false;
      if (this.start()) this._onNews();
    }
  }

  /** Brings what is shown up to date; false when it was. */
  take(): boolean {
    if (!this._arrived && !this._news) return false;
    this._picture = this._arrived;
    this._status = this._arrived ? ImageLoadState.ready : this._latest;
    this._arrived = undefined;
    this._news = undefined;
    return true;
  }

  /** The picture has been drawn: other views may borrow it, and its address is done. */
  publish(): void {
    if (!this._picture || this._isPublished) return;
    this._isPublished = true;
    this._images.previews.remember(this.url, this._picture.clone());
    this._images.transfers.rendered(this.url);
  }

  /** The picture is no longer wanted. */
  stop(): void {
    this._request?.abort();
    this._request = undefined;
    this._picture?.release();
    this._arrived?.release();
    this._picture = undefined;
    this._arrived = undefined;
  }

  private get _latest(): ImageLoadState {
    return this._news ?? this._status;
  }

  private _load(): void {
    const known = this._images.transfers.state(this.url);
    if (known && underWay.includes(known.phase)) this._note(known);
    else this._earlier = known;
    const request = new AbortController();
    this._request = request;
    const settle = (picture?: DecodedPicture) => {
      if (request !== this._request) {
        picture?.release();
        return;
      }
      this._request = undefined;
      this._arrived = picture;
      if (picture) this._onNews();
      else this._fail();
    };
    this._provider.load(this._width, { signal: request.signal }).then(settle, () => settle());
  }

  private _fail(): void {
    const known = this._images.transfers.state(this.url);
    const last = known?.phase === 'failed' && known !== this._earlier ? known : this._latest;
    this._note(last.copyWith('failed', { rerequested: false }));
  }

  private _note(state: ImageLoadState): void {
    if (state.equals(this._latest)) return;
    this._news = state;
    this._onNews();
  }
}
