import { PhoneWebView } from './phone-web-view.ts';
import type { WebView } from './platform.ts';
import { ignoreLostHost } from './port-channels.ts';
import type { WebViewParts } from './port-web-views.ts';

/** Shows a foreign page in an iframe. All of its documents come through the host, which asks about each of them. */
export class BrowserWebView extends PhoneWebView implements WebView {
  private _frame = document.createElement('iframe');
  private readonly _entriesBefore = history.length;

  constructor(parts: WebViewParts) {
    super(parts);
    const { _frame: frame } = this;
    frame.sandbox.add('allow-forms', 'allow-same-origin');
    if (parts.options.scripts) frame.sandbox.add('allow-scripts');
    frame.style.cssText = 'display: block; inline-size: 100%; block-size: 100%; border: 0; background: white';
    document.addEventListener('securitypolicyviolation', this._judgeEscape);
  }

  override async load(url: string): Promise<void> {
    const { host, id } = this.parts;
    const address = await host.load({ view: id, url });
    // A frame that is still on its way to an address would not set out for it anew.
    const frame = this._frame.cloneNode() as HTMLIFrameElement;
    frame.onload = () => ignoreLostHost(host.drawn(id));
    frame.src = address ?? 'about:blank';
    this._frame.replaceWith(frame);
    this._frame = frame;
  }

  override show(element: HTMLElement): () => void {
    this._frame.title = element.getAttribute('aria-label') ?? '';
    element.append(this._frame);
    return () => this._frame.remove();
  }

  override async goBack(): Promise<void> {
    history.back();
  }

  override close(): void {
    super.close();
    document.removeEventListener('securitypolicyviolation', this._judgeEscape);
    this._frame.remove();
    // The steps that were made in the frame stay in the window's history, where back would do nothing with them.
    if (history.length > this._entriesBefore) history.pushState('spare', '');
  }

  /** The window itself keeps the frame from going past the host. */
  private readonly _judgeEscape = ({
    effectiveDirective,
    blockedURI,
  }: SecurityPolicyViolationEvent): void => {
    if (effectiveDirective === 'frame-src') this.parts.options.mayNavigate(blockedURI);
  };
}
