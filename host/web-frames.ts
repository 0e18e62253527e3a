import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { readFrameAddress } from './frame-address.ts';
import { FramedPage, type FramedPageParts } from './framed-page.ts';
import { listenOnLoopback } from './listen-on-loopback.ts';
import { orderlyServer } from './orderly-server.ts';

/** Reverse proxy for foreign pages in browser windows; each page is found by its key. */
export class WebFrames {
  private readonly _pages = new Map<string, FramedPage>();
  private readonly _server: Server;
  private _listening: Promise<void> | undefined;

  constructor() {
    this._server = orderlyServer((request, response) => this._answer(request, response), {
      requireHostHeader: false,
    });
    // Node's own refusals have no policy.
    this._server.on('clientError', (_, socket) => socket.destroy());
  }

  /** From where a window may show something in a frame; nothing before `listen` has ended. */
  get origins(): string {
    return this._server.listening ? `http://*.localhost:${this._port}` : "'none'";
  }

  listen(): Promise<void> {
    this._listening ??= listenOnLoopback(this._server, 0);
    return this._listening;
  }

  async open(parts: FramedPageParts): Promise<FramedPage> {
    await this.listen();
    const page = new FramedPage(parts, this._port);
    this._pages.set(page.key, page);
    return page;
  }

  remove({ key }: FramedPage): void {
    this._pages.delete(key);
  }

  close(): void {
    this._server.close();
    this._server.closeAllConnections();
  }

  private get _port(): number {
    return (this._server.address() as AddressInfo).port;
  }

  private _answer(request: IncomingMessage, response: ServerResponse): void {
    // A refusal is a document, too, into which a page can write: without a policy that would lead past every other.
    response.setHeader('Content-Security-Policy', "default-src 'none'");
    const target = readFrameAddress(`http://${request.headers.host}${request.url}`);
    const page = target && this._pages.get(target.key);
    if (page) void page.answer(target, request, response);
    else response.writeHead(404).end();
  }
}
