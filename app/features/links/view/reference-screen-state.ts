import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { deferred } from '../../../base/deferred.ts';
import { Generation } from '../../../base/generation.ts';
import { unreachable } from '../../../base/unreachable.ts';
import { Uri } from '../../../base/uri.ts';
import {
  NoHandlerError,
  type WebView,
  type WebViewEvent,
  type WebViews,
} from '../../../platform/platform.ts';
import { ReferenceNavigation } from '../reference-navigation.ts';

const notAllowed = 'نمایش این نشانی در مرجع محصول مجاز نیست.';

export interface ReferenceScreenParts {
  readonly uri: Uri;
  readonly webViews: WebViews;
  /** The document wants to lead elsewhere, and may not. */
  readonly onRefused: () => void;
  readonly close: () => void;
}

/** A public document of another site. It is kept to its own host, and ends at the first failure until it is tried again. */
export class ReferenceScreenState extends ChangeNotifier {
  isCutOff = false;
  readonly policy: ReferenceNavigation;
  private readonly _parts: ReferenceScreenParts;
  private readonly _attempts = new Generation();
  private _view: WebView | undefined;
  private _error: string | undefined;
  private _canRetry = true;
  private _progress = 0;
  private _canGoBack = false;
  /** A document has come: what is refused from then on was a link in it. */
  private _hasBegun = false;
  /** What is under way has come to an end. */
  private _hasFailed = false;
  private _outcome = deferred<void>();

  constructor(parts: ReferenceScreenParts) {
    super();
    this._parts = parts;
    this.policy = new ReferenceNavigation(parts.uri);
  }

  get view(): WebView | undefined {
    return this._view;
  }

  get error(): string | undefined {
    return this._error;
  }

  /** Another attempt makes sense. */
  get canRetry(): boolean {
    return this.policy.supported && this._canRetry;
  }

  /** From 0 to 100. */
  get progress(): number {
    return this._progress;
  }

  get canGoBack(): boolean {
    return this._canGoBack;
  }

  /** Tries again behind the message that there is nothing to see, until there is. */
  async heal(): Promise<void> {
    await this.open({ quietly: true });
    await this._outcome.promise;
  }

  async open({ quietly = false } = {}): Promise<void> {
    if (this.disposed) return;
    const attempt = this._attempts.next();
    this._deactivate();
    this._outcome = deferred();
    this._hasFailed = false;
    this.isCutOff = false; // nothing heals what the shopper herself tries again
    if (!quietly) this._error = undefined;
    this._progress = 0;
    this._hasBegun = false;
    this.notifyListeners();
    if (!this.policy.supported) {
      this._fail('این پیوند در نمایشگر مرجع قابل باز شدن نیست.');
      return;
    }
    try {
      const view = await this._parts.webViews.open({
        scripts: false,
        mayNavigate: (address) => !attempt.stale && this._mayNavigate(address),
        onEvent: (event) => {
          if (!attempt.stale) this._hear(event);
        },
      });
      if (attempt.stale) {
        view.close();
        return;
      }
      this._view = view;
      this.notifyListeners();
      await view.load(String(this._parts.uri));
    } catch (error) {
      if (attempt.stale) return;
      if (error instanceof NoHandlerError) {
        this._canRetry = false;
        this._fail('نمایش مرجع در نسخه اندروید برنامه در دسترس است.');
      } else this._fail('باز کردن مرجع انجام نشد.');
    }
  }

  /** One document back; from the first one the page closes. */
  async back(): Promise<void> {
    const { _view: view } = this;
    if (this._canGoBack && view) {
      try {
        await view.goBack();
        await this._updateBack();
        return;
      } catch {
        // then the page closes
      }
    }
    this._parts.close();
  }

  override dispose(): void {
    this._attempts.end();
    this._deactivate();
    super.dispose();
  }

  private _mayNavigate(address: string): boolean {
    if (this.disposed || this._hasFailed) return false;
    const uri = Uri.parse(address);
    if (uri && this.policy.allows(uri)) return true;
    // A redirect has led the document itself astray.
    if (!this._hasBegun) this._fail(notAllowed);
    else this._parts.onRefused();
    return false;
  }

  private _hear(event: WebViewEvent): void {
    if (this.disposed || this._hasFailed) return;
    switch (event.kind) {
      case 'started': {
        const uri = Uri.parse(event.url);
        this._hasBegun = true;
        if (!uri || !this.policy.allows(uri)) this._fail(notAllowed);
        return;
      }
      case 'finished':
        this._error = undefined;
        this._outcome.resolve();
        this.notifyListeners();
        void this._updateBack().catch(() => undefined); // then it stays as it was
        return;
      case 'progress':
        this._progress = event.percent;
        this.notifyListeners();
        return;
      case 'untrusted':
        this._fail('ارتباط امن با مرجع برقرار نشد.');
        return;
      case 'failed':
        this._fail('دریافت مرجع انجام نشد. اتصال را بررسی کنید.', { isCutOff: true });
        return;
      default:
        unreachable(event);
    }
  }

  private async _updateBack(): Promise<void> {
    const { _view: view } = this;
    const canGoBack = (await view?.canGoBack()) ?? false;
    if (this.disposed || view !== this._view) return;
    this._canGoBack = canGoBack;
    this.notifyListeners();
  }

  /** The first failure tells why; what follows from it is no news. */
  private _fail(message: string, { isCutOff = false } = {}): void {
    if (this.disposed || this._hasFailed) return;
    this._hasFailed = true;
    this._error = message;
    this.isCutOff = isCutOff;
    this._canGoBack = false;
    this._deactivate();
    this.notifyListeners();
  }

  private _deactivate(): void {
    this._view?.close();
    this._view = undefined;
    this._outcome.resolve();
  }
}
