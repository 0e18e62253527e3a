import type { HostCalls, PageCalls, WebViewId } from '../app/platform/contract.ts';
import { NoHandlerError } from '../app/platform/platform.ts';
import type { FramedPage } from './framed-page.ts';
import type { Network } from './network.ts';
import type { WebFrames } from './web-frames.ts';

/** The web pages of others that the application shows; all of them end with it. */
export class WebViewsService {
  private readonly _network: Network;
  private readonly _page: PageCalls['webViews'];
  private readonly _frames: WebFrames | undefined;
  private readonly _views = new Map<WebViewId, FramedPage>();

  /** Only a browser window, which has frames, can draw such pages. */
  constructor(network: Network, page: PageCalls['webViews'], frames: WebFrames | undefined) {
    this._network = network;
    this._page = page;
    this._frames = frames;
  }

  readonly calls: HostCalls['webViews'] = {
    open: async ({ view, scripts }) => {
      if (!this._frames) throw new NoHandlerError('webViews', 'open');
      const framed = await this._frames.open({
        network: this._network,
        scripts,
        mayNavigate: (url) => this._page.mayNavigate({ view, url }).catch(() => false),
        // A page that is gone wants no news.
        tell: (event) => void this._page.tell({ view, event }).catch(() => undefined),
      });
      this._views.set(view, framed);
    },
    load: async ({ view, url }) => this._views.get(view)?.addressOf(url) ?? null,
    place: async () => undefined, // the window places its frames by itself
    drawn: async (view) => this._views.get(view)?.drawn(),
    canGoBack: async (view) => this._views.get(view)?.canGoBack ?? false,
    goBack: async () => undefined, // likewise
    close: async (view) => this._remove(view),
  };

  close(): void {
    for (const view of this._views.keys()) this._remove(view);
  }

  private _remove(view: WebViewId): void {
    const framed = this._views.get(view);
    if (framed) this._frames?.remove(framed);
    this._views.delete(view);
  }
}
