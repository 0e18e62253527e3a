import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { json, text } from 'node:stream/consumers';
import { WebSocketServer } from 'ws';
import type { PageDocument } from '../app/platform/page-platform.ts';
import { SocketWire, takenOver } from '../app/platform/socket-wire.ts';
import { Door } from './door.ts';
import type { Host } from './host.ts';
import { readKey } from './key-file.ts';
import { listenOnLoopback } from './listen-on-loopback.ts';
import { LongBodies } from './long-bodies.ts';
import { keyNotice, movedNotice, phoneNotice, widgetsNotice } from './notices.ts';
import { orderlyServer } from './orderly-server.ts';
import { answerUpdate, updateSwitches } from './update-commands.ts';
import { WebFrames } from './web-frames.ts';

const portPath = '/host-port';
/** For a page that works beside the one that the shopper sees. */
const sidePortPath = '/host-port?background';
/** For a worker, which gets the files and nothing else. */
const filesPortPath = '/host-port?files';
const movedPage = 'moved.html';
const returnPath = '/host-return';
const commandPath = '/host-command';
const textPath = '/host-text/';
/** What the phone shows beside the application. */
export const notificationsPage = 'notifications.html';
/** The phone's home screen. */
export const widgetsPage = 'widgets.html';
const tapPage = 'tap.html';

/** Browsers read long scripts slowly, data included: what is longer than this does not stand in the page. */
const longestText = 4096;

/** So long somebody without a key may take to read why. */
const unreadMs = 10_000;

/** Answers whatever is no business of the host: the page and its files. */
export type PageHandler = (request: IncomingMessage, response: ServerResponse) => void;

/** Runs a developer's command; what it gives is printed. */
export type CommandHandler = (words: readonly string[]) => Promise<string>;

/** Lends a host to the pages of a browser on this machine, and to nobody else. */
export class HostServer {
  readonly door: Door;
  readonly server: Server;
  private readonly _host: Host;
  private readonly _longBodies = new LongBodies();
  private readonly _frames = new WebFrames();
  private readonly _sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: 2 ** 29,
    handleProtocols: () => 'zelvora-host',
  });
  private _leaveShopper: () => void = () => undefined;

  constructor(host: Host, page: PageHandler, command: CommandHandler) {
    this._host = host;
    this.door = new Door(readKey(host.folder, 'door.key'));
    this.server = orderlyServer((request, response) => {
      // No other page may show this one inside itself and borrow the shopper's taps. What it shows itself comes
      // through the host, and from nowhere else: who holds another port of this machine may be anybody.
      const rules = `frame-ancestors 'self'; frame-src ${this._frames.origins}`;
      response.setHeader('Content-Security-Policy', rules);
      response.setHeader('X-Content-Type-Options', 'nosniff');
      response.setHeader('Referrer-Policy', 'same-origin');
      if (request.url === commandPath && this.door.admitsCommand(request))
        void run(command, request, response);
      else if (request.url?.startsWith(`${returnPath}?`)) this._answerReturning(request, response);
      else if (this.door.isMissedBy(request)) turnAway(response);
      else if (!this.door.knows(request) || request.url === commandPath) refuse(response);
      else if (this._longBodies.answer(request, response)) return;
      else if (request.url?.startsWith(textPath)) this._sendText(request.url, request, response);
      else this._sendPage(page, request, response);
    });
    this.server.on('upgrade', (request, socket, head) => this._upgrade(request, socket, head));
  }

  /** Listens on loopback only; answers with the port. */
  async listen(port: number): Promise<number> {
    await this._frames.listen();
    await listenOnLoopback(this.server, port);
    return this._port;
  }

  /** The address that opens a page in a browser. It holds the key, which is nobody else's business. */
  address(page = ''): string {
    return `http://${this.door.name}:${this._port}${this.door.place}${page}${this.door.keyQuery}`;
  }

  /** The page's own data, to be written into it as JSON. */
  pageDocument(): string {
    const document: PageDocument = {
      ...this._host.pageStart(longestText),
      textPath,
      socket: {
        path: portPath,
        sidePath: sidePortPath,
        filesPath: filesPortPath,
        movedPath: this.door.place + movedPage,
        token: this.door.token,
        acquaintance: { path: returnPath, secret: this.door.acquaintance },
      },
    };
    // Nothing in it may end the script element.
    return JSON.stringify(document).replaceAll('<', '\\u003c');
  }

  async close(): Promise<void> {
    for (const socket of this._sockets.clients) socket.terminate();
    this._frames.close();
    if (!this.server.listening) return;
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private get _port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  /** The page holds the token, and its sources may be nobody else's business either. */
  private _sendPage(page: PageHandler, request: IncomingMessage, response: ServerResponse): void {
    const isOpened = this.door.isOpenedBy(request);
    if (isOpened) response.setHeader('Set-Cookie', this.door.cookie);
    else if (!this.door.admitsBrowser(request)) {
      turnAway(response, request.headers['sec-fetch-site'] === 'cross-site');
      return;
    }
    // The pages know nothing of their place.
    const file = (request.url ?? '').slice(this.door.place.length);
    request.url = `/${isOpened ? file.replace(/\?.*/, '') : file}`;
    if (file === movedPage) sendNotice(response, 200, movedNotice(this._host.device.report.textSizes));
    else if (request.url === `/${notificationsPage}`) this._sendNotifications(response);
    else if (request.url === `/${widgetsPage}`)
      sendNotice(response, 200, widgetsNotice(this._host.widgets.data));
    else if (file === tapPage && request.method === 'POST') void this._tap(request, response);
    else page(request, response);
  }

  private _answerReturning(request: IncomingMessage, response: ServerResponse): void {
    const answer = this.door.answerReturning(request, this._port);
    if (answer) response.end(JSON.stringify(answer));
    else refuse(response);
  }

  private _sendNotifications(response: ServerResponse): void {
    const { notifications, updates } = this._host;
    const { badge, shown } = notifications;
    sendNotice(response, 200, phoneNotice(badge, shown, tapPage, updateSwitches(updates)));
  }

  private async _tap(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const pressed = new URLSearchParams(await text(request));
    const { notifications, updates } = this._host;
    await notifications.tap(pressed.get('id') ?? '');
    // An order that the host does not know changes nothing.
    await answerUpdate(updates, (pressed.get('update') ?? '').split(' ')).catch(() => undefined);
    response.writeHead(303, { Location: notificationsPage }).end();
  }

  /** One long preference, for a page that cannot wait for a message. */
  private _sendText(url: string, request: IncomingMessage, response: ServerResponse): void {
    if (!this.door.admitsReader(request)) {
      refuse(response);
      return;
    }
    let key: string;
    try {
      key = decodeURIComponent(url.slice(textPath.length));
    } catch {
      response.writeHead(400).end(); // broken percent signs name nothing
      return;
    }
    const text = this._host.stores.storedText(key);
    response.writeHead(text === null ? 404 : 200, { 'Content-Type': 'text/plain; charset=utf-8' });
    response.end(text);
  }

  private _upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    socket.on('error', () => socket.destroy());
    const isShopper = request.url === portPath;
    const isWorker = request.url === filesPortPath;
    const isPort = isShopper || isWorker || request.url === sidePortPath;
    // The development server hears the same event and has a socket of its own.
    const isElsewhere = !isPort && this.server.listenerCount('upgrade') > 1;
    if (isElsewhere && this.door.admitsBrowser(request)) return;
    if (!isPort || !this.door.admitsPage(request)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    this._sockets.handleUpgrade(request, socket, head, (client) => {
      const wire = new SocketWire(client as unknown as WebSocket);
      if (isWorker) {
        this._host.connectWorker(wire);
        return;
      }
      // Two pages would each store the cart as they know it.
      if (isShopper) this._leaveShopper();
      const page = this._host.connect(wire, {
        longBodies: this._longBodies,
        frames: this._frames,
      });
      if (!isShopper) return;
      this._leaveShopper = () => {
        client.close(takenOver);
        page.close();
        this._host.dismissWorkers();
      };
    });
  }
}

async function run(
  command: CommandHandler,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  try {
    const words = await json(request);
    if (!Array.isArray(words)) throw new TypeError('Words are missing');
    response.end(await command(words.map(String)));
  } catch (error) {
    response.writeHead(400).end(error instanceof Error ? error.message : 'Failed');
  }
}

function sendNotice(response: ServerResponse, status: number, html: string): void {
  response.writeHead(status, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' });
  response.end(html);
}

/** One notice for each connection: whoever has no key may want to fill the host's memory with them. */
function turnAway(response: ServerResponse, isLedHere = false): void {
  response.setHeader('Connection', 'close');
  const { socket } = response;
  socket?.setTimeout(unreadMs);
  sendNotice(response, 403, keyNotice(isLedHere));
  socket?.destroySoon();
}

function refuse(response: ServerResponse): void {
  response.writeHead(403, { Connection: 'close' }).end();
}
