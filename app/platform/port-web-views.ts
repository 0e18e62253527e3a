import type { HostCalls, PageCalls, WebViewId } from './contract.ts';
import type { WebView, WebViewOptions, WebViews } from './platform.ts';

/** What belongs to one page of somebody else. */
export interface WebViewParts {
  readonly host: HostCalls['webViews'];
  readonly id: WebViewId;
  readonly options: WebViewOptions;
  /** From now on nobody is asked about the page, or hears of it. */
  readonly forget: () => void;
}

export type WebViewClass = new (parts: WebViewParts) => WebView;

/** The web pages of others that are open, each known by its number. */
export class PortWebViews implements WebViews {
  private readonly _host: HostCalls['webViews'];
  private readonly _loadClass: () => Promise<WebViewClass>;
  private readonly _open = new Map<WebViewId, WebViewOptions>();
  private _views = 0;

  /** The code that draws such pages comes with the first of them. */
  constructor(host: HostCalls['webViews'], loadClass: () => Promise<WebViewClass>) {
    this._host = host;
    this._loadClass = loadClass;
  }

  async open(options: WebViewOptions): Promise<WebView> {
    const DrawnView = await this._loadClass();
    const id = ++this._views;
    await this._host.open({ view: id, scripts: options.scripts });
    this._open.set(id, options);
    return new DrawnView({ host: this._host, id, options, forget: () => this._open.delete(id) });
  }

  readonly calls: PageCalls['webViews'] = {
    mayNavigate: async ({ view, url }) => this._open.get(view)?.mayNavigate(url) ?? false,
    tell: async ({ view, event }) => this._open.get(view)?.onEvent(event),
  };
}
