import { ChangeNotifier, type Listenable } from '../../../base/change-notifier.ts';
import { PhotoCaptureException, type PhotoCaptureRequest } from '../../../data/photo-capture-request.ts';

const refusals: ReadonlyMap<string, string> = new Map([
  ['photo_request_state_changed', 'وضعیت عکس تغییر کرد؛ صفحهٔ کالا را تازه کنید.'],
  ['photo_request_limit', 'سقف درخواست‌ها پر شده است؛ بعداً دوباره تلاش کنید.'],
]);

export type PhotoRequests = Pick<PhotoCaptureRequest, 'alreadyRequested' | 'request'> & Listenable;

export interface PhotoRequestInputs {
  readonly productId: number;
  readonly requests: PhotoRequests;
  readonly allowed: boolean;
}

/**
 * The view model of a request for a photo, from the wish to the shop's receipt, for the product that a view shows.
 */
export class PhotoRequestState extends ChangeNotifier {
  private _inputs: PhotoRequestInputs | undefined;
  private _confirming = false;
  private _submitting = false;
  private _message: string | undefined;

  get isSubmitting(): boolean {
    return this._submitting;
  }

  /** How the last request ended. */
  get message(): string | undefined {
    return this._message;
  }

  /** Follows the view; without inputs it is gone. */
  update(inputs: PhotoRequestInputs | undefined): void {
    const before = this._inputs;
    this._inputs = inputs;
    if (before?.productId === inputs?.productId || (!this._submitting && !this._message)) return;
    this._submitting = false;
    this._message = undefined;
    this.notifyListeners();
  }

  /** Asks the shopper with `ask`, then the shop. `onFailure` hears why it did not work. */
  async confirm(
    ask: () => Promise<boolean | undefined>,
    onFailure: (message: string) => void,
  ): Promise<void> {
    const { productId, requests, allowed } = this._inputs ?? {};
    if (this._confirming || this._submitting || !allowed || !requests || productId === undefined) return;
    if (requests.alreadyRequested(productId)) return;
    const isStillShown = () => this._inputs?.productId === productId;
    this._confirming = true;
    const isWanted = await ask().finally(() => {
      this._confirming = false;
    });
    if (isWanted !== true || !isStillShown() || !this._inputs?.allowed) return;

    this._submitting = true;
    this._message = undefined;
    this.notifyListeners();
    let failure: string | undefined;
    try {
      await requests.request(productId);
    } catch (error) {
      const code = error instanceof PhotoCaptureException ? error.code : '';
      failure = refusals.get(code) ?? 'ثبت درخواست ممکن نشد؛ دوباره تلاش کنید.';
    }
    if (!isStillShown()) return;
    this._submitting = false;
    this._message = failure ?? 'درخواست عکس ثبت شد.';
    this.notifyListeners();
    if (failure) onFailure(failure);
  }
}
