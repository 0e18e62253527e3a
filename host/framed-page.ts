import { randomBytes } from 'node:crypto';
import { type IncomingMessage, type ServerResponse, request as sendRequest } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { collect } from '../app/data/response-body.ts';
import type { WebViewEvent } from '../app/platform/platform.ts';
import { type FrameDepth, type FrameTarget, frameAddress, readFrameAddress } from './frame-address.ts';
import { frameHtml } from './frame-html.ts';
import { type FramePlace, frameScript, frameWord } from './frame-script.ts';
import { unpacked } from './http-service.ts';
import { type Network, readTarget, UntrustedServer } from './network.ts';
import { PageCookies } from './page-cookies.ts';

export interface FramedPageParts {
  readonly network: Network;
  /** Whether the page's scripts run. */
  readonly scripts: boolean;
  readonly mayNavigate: (url: string) => Promise<boolean>;
  readonly tell: (event: WebViewEvent) => void;
}

/** What holds between browser and host only. */
const asked = /^(host|connection|keep-alive|accept-encoding|upgrade.*|cookie|origin|referer|sec-.*|if-.*)$/;
/** What holds between host and server only, and what a document says against standing in a frame. */
const answered =
  /^(connection|keep-alive|transfer-encoding|content-(length|encoding|security-policy.*)|location|set-cookie|www-authenticate|x-frame-options|cross-origin-.*|strict-.*|cache-control|link|refresh|alt-svc)$/;

/** Of a document, unpacked. */
const mostBytes = 8_388_608;

/**
 * A foreign page behind a reverse proxy: each of its documents is judged by the application, then fetched over the
 * phone's network.
 */
export class FramedPage {
  readonly key = randomBytes(16).toString('hex');
  private readonly _parts: FramedPageParts;
  private readonly _port: number;
  private readonly _cookies = new PageCookies();
  /** The documents that the shopper has come through, the present one last. */
  private readonly _trail: string[] = [];
  /** Those that have come and are not drawn yet. */
  private readonly _coming: string[] = [];
  /** Of the documents that have not said their word. */
  private readonly _tickets = new Set<string>();

  /** `port` is where browsers find the documents. */
  constructor(parts: FramedPageParts, port: number) {
    this._parts = parts;
    this._port = port;
  }

  get canGoBack(): boolean {
    return this._trail.length > 1;
  }

  addressOf(url: string): string {
    return this._lead(url, 'page');
  }

  /** The browser has drawn the newest document. */
  drawn(): void {
    for (const url of this._coming.splice(0)) this._arrive(url);
    const url = this._trail.at(-1);
    if (url === undefined) return;
    this._parts.tell({ kind: 'progress', percent: 100 });
    this._parts.tell({ kind: 'finished', url });
  }

  async answer(target: FrameTarget, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { mayNavigate, scripts, tell } = this._parts;
    if (request.headers['service-worker']) {
      response.writeHead(403).end(); // it would stay on this port when the page has gone
      return;
    }
    const said = request.headers[frameWord];
    if (said !== undefined) {
      this._hear(String(said), target.url);
      response.writeHead(204).end();
      return;
    }
    const isDocument = ['document', 'iframe', 'frame'].includes(String(request.headers['sec-fetch-dest']));
    const isPage = isDocument && target.depth === 'page';
    if (isDocument && !(await mayNavigate(target.url))) {
      response.writeHead(204).end(); // the browser stays where it is
      return;
    }
    const address = this._lead(target.url, target.depth);
    if (new URL(address).host !== request.headers.host) {
      response.writeHead(307, { Location: address }).end();
      return;
    }
    if (isPage) tell({ kind: 'progress', percent: 10 });
    try {
      const answer = await this._fetch(target.url, request, response);
      this._cookies.keep(target.url, answer.headers['set-cookie'] ?? []);
      if (isPage && answer.headers.location === undefined) this._begin(target.url);
      await this._send(answer, target, isDocument, response);
    } catch (error) {
      if (error instanceof UntrustedServer) tell({ kind: 'untrusted' });
      // Unless the browser has turned to something else.
      else if (isPage && !scripts && !response.destroyed) tell({ kind: 'failed' });
      if (response.headersSent) response.destroy();
      else if (isPage && scripts) this._sendLost(response);
      else response.writeHead(502).end();
    }
  }

  private _begin(url: string): void {
    this._coming.push(url);
    this._parts.tell({ kind: 'started', url });
    this._parts.tell({ kind: 'progress', percent: 60 });
  }

  private _arrive(url: string): void {
    if (this._trail.at(-2) === url) this._trail.pop();
    else if (this._trail.at(-1) !== url) this._trail.push(url);
  }

  /** Only the page's own document tells of the page. */
  private _hear(said: string, url: string): void {
    const [word, ticket = ''] = said.split(' ');
    if (!this._tickets.delete(ticket)) return;
    const at = this._coming.lastIndexOf(url);
    if (at >= 0) this._coming.splice(at, 1);
    if (word === 'lost') this._parts.tell({ kind: 'failed' });
    else if (this._coming.length === 0) this._parts.tell({ kind: 'progress', percent: 100 });
  }

  private _fetch(url: string, request: IncomingMessage, response: ServerResponse): Promise<IncomingMessage> {
    const { authority, host, port, path } = readTarget(url, 'https');
    const { origin, referer } = request.headers;
    const from = readFrameAddress(referer ?? '')?.url;
    const cookie = this._cookies.of(url, this._coming.at(-1) ?? this._trail.at(-1) ?? url);
    const headers = {
      ...Object.fromEntries(Object.entries(request.headers).filter(([name]) => !asked.test(name))),
      host: authority,
      ...(cookie && { cookie }),
      ...(from && { referer: from }),
      ...(from && origin && { origin: new URL(from).origin }),
    };
    return new Promise((resolve, reject) => {
      const { agent } = this._parts.network;
      const sent = sendRequest({ agent, host, port, path, method: request.method, headers, setHost: false });
      response.on('close', () => sent.destroy());
      sent.on('response', resolve);
      sent.on('error', reject);
      request.pipe(sent);
    });
  }

  private async _send(
    answer: IncomingMessage,
    { url, depth }: FrameTarget,
    isDocument: boolean,
    response: ServerResponse,
  ): Promise<void> {
    const { location, 'content-type': type = '' } = answer.headers;
    const lead = (to: FrameDepth) => (address: string) =>
      this._lead(URL.parse(address, url)?.href ?? address, to);
    const body = unpacked(answer);
    // A document comes whole or not at all.
    let document = isDocument ? Buffer.from(await collect(body, mostBytes)).toString('latin1') : undefined;
    if (document !== undefined && /^text\/html\b/i.test(type)) {
      document = frameHtml(document, lead(depth), lead('inner')).replace(
        /<head\b[^>]*>|$/i,
        (head) => head + frameScript(this._placeAt(depth)),
      );
    }
    response.writeHead(answer.statusCode ?? 502, {
      ...Object.fromEntries(Object.entries(answer.headers).filter(([name]) => !answered.test(name))),
      'Cache-Control': 'no-store',
      'Content-Security-Policy': this._fence,
      ...(location && { Location: lead(depth)(location) }),
    });
    if (document === undefined) await pipeline(body, response);
    else response.end(document, 'latin1');
  }

  /** Stands for a document that could not be had. Whether that was the page's own can only be seen in there. */
  private _sendLost(response: ServerResponse): void {
    response.writeHead(502, { 'Content-Type': 'text/html', 'Content-Security-Policy': this._fence });
    response.end(frameScript(this._placeAt('page'), true));
  }

  /** Nothing goes past the host, and nothing over http. */
  private get _fence(): string {
    const here = `http://*.${this.key}.localhost:${this._port}`;
    return `default-src ${here} data: blob: 'unsafe-inline' 'unsafe-eval'; form-action ${here}`;
  }

  private _placeAt(depth: FrameDepth): FramePlace {
    const ticket = randomBytes(16).toString('hex');
    this._tickets.add(ticket);
    return { depth, key: this.key, port: this._port, ticket };
  }

  private _lead(url: string, depth: FrameDepth): string {
    return frameAddress(url, depth, this.key, this._port);
  }
}
