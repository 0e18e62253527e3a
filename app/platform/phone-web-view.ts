import type { WebViewBounds } from './contract.ts';
import type { WebView } from './platform.ts';
import { ignoreLostHost } from './port-channels.ts';
import type { WebViewParts } from './port-web-views.ts';

/** Native web view: the phone draws the foreign page over the place that the application keeps free for it. */
export class PhoneWebView implements WebView {
  protected readonly parts: WebViewParts;

  constructor(parts: WebViewParts) {
    this.parts = parts;
  }

  async load(url: string): Promise<void> {
    const { host, id } = this.parts;
    await host.load({ view: id, url });
  }

  show(element: HTMLElement): () => void {
    let frame = 0;
    let known = '';
    // What moves an element is told by no event: a page that comes in, a keyboard, a turned phone.
    const follow = () => {
      frame = requestAnimationFrame(follow);
      const { x, y, width, height } = element.getBoundingClientRect();
      const bounds = { x, y, width, height };
      const text = JSON.stringify(bounds);
      if (text === known) return;
      known = text;
      this._place(bounds);
    };
    follow();
    return () => {
      cancelAnimationFrame(frame);
      this._place(null);
    };
  }

  canGoBack(): Promise<boolean> {
    return this.parts.host.canGoBack(this.parts.id);
  }

  goBack(): Promise<void> {
    return this.parts.host.goBack(this.parts.id);
  }

  close(): void {
    this.parts.forget();
    ignoreLostHost(this.parts.host.close(this.parts.id));
  }

  private _place(bounds: WebViewBounds | null): void {
    ignoreLostHost(this.parts.host.place({ view: this.parts.id, bounds }));
  }
}
