/*
 * Serves the build over HTTP and talks with the opened page over a WebSocket on the same server. A
 * script put into the page joins that socket to a message port. Calls of the page reach `_hear`,
 * which finds the answer in `_answers` and sends it back under the number of the call. The other
 * way, `_ask` sends numbered calls and `_waiting` keeps what resolves them. `open` must come
 * first, since it starts the server that both ways need.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { type WebSocket, WebSocketServer } from 'ws';
import type { HostCalls, PageStart, WebViewBounds } from '../../app/platform/contract.ts';
import { askShop } from './ask-shop.ts';
import { openBankPage } from './bank-page.ts';
import { decode, encode } from './messages.ts';

/** Of all that a phone can be asked, what this one answers. */
type Answers = { readonly [Service in keyof HostCalls]?: Partial<HostCalls[Service]> };
type Answerer = (input: unknown) => Promise<unknown>;

/**
 * The two kinds are told apart by whether they have `answer`. Each side numbers its own calls, so
 * call 3 of the page and call 3 of the phone don't meet.
 */
type Message =
  | { readonly call: number; readonly service: string; readonly name: string; readonly input: unknown }
  | { readonly answer: number; readonly value: unknown };

const build = join(import.meta.dirname, '../../dist');
const types = { html: 'text/html', js: 'text/javascript', css: 'text/css' };

const start: PageStart = {
  awaitedNotice: null,
  directories: { support: '/support', cache: '/cache', temporary: '/temporary' },
  preferences: [],
  device: {
    state: 'resumed',
    dark: false,
    reducedMotion: false,
    accessibleNavigation: false,
    boldText: false,
    highContrast: false,
    textSizes: [[1, 1]],
  },
  answers: {},
};

/** What a web view does by itself: it hands the page its port. The other end leads to this program. */
const handOver = `addEventListener('load', () => {
  const { port1, port2 } = new MessageChannel();
  const line = new WebSocket(location.href.replace('http', 'ws'));
  line.binaryType = 'arraybuffer';
  line.onmessage = ({ data }) => port2.postMessage(data);
  port2.onmessage = ({ data }) => line.send(data);
  line.onopen = () => postMessage('zelvora-host', '*', [port1]);
})`;

/**
 * A phone whose maker has read `docs/phone-and-shop.md` and the types that it names, and nothing else. It answers little
 * more than an order needs. All names of the network lead to `shopPort`.
 */
export class StrangePhone {
  /** The page of a bank, and where it is drawn over the application's. */
  bankPage: Page | undefined;
  bankPlace: WebViewBounds | null = null;
  private readonly _browser: Browser;
  private readonly _screen: BrowserContextOptions;
  private readonly _shopPort: number;
  /**
   * Only `/` gets the start data and the hand-over script, both before `</head>`: the listener for
   * `load` has to be there before that event fires.
   */
  private readonly _server = createServer(({ url = '' }, response) => {
    const name = url === '/' ? 'index.html' : url;
    const file = readFileSync(join(build, name));
    const written = `<script type="application/json" id="page-start">${JSON.stringify(start)}</script>`;
    // `/index.js` is sent as `text/javascript`; an ending that `types` doesn't list falls back to
    // plain bytes.
    const type = Object.entries(types).find(([ending]) => name.endsWith(`.${ending}`))?.[1];
    response.setHeader('Content-Type', type ?? 'application/octet-stream');
    response.end(
      url === '/' ? `${file}`.replace('</head>', `${written}<script>${handOver}</script></head>`) : file,
    );
  });
  private readonly _secrets = new Map<string, string>();
  private readonly _transfers = new Map<number, AbortController>();
  /**
   * Iterators rather than streams, so that each `read` goes on where the last one stopped.
   */
  private readonly _bodies = new Map<number, AsyncIterator<Uint8Array>>();
  private readonly _waiting = new Map<number, (value: unknown) => void>();
  private _line: WebSocket | undefined;
  private _calls = 0;
  private _witnesses = 0;

  constructor(browser: Browser, screen: BrowserContextOptions, shopPort: number) {
    this._browser = browser;
    this._screen = screen;
    this._shopPort = shopPort;
    // A new connection takes the place of the last as `_line`. Messages are not queued behind each
    // other: while one answer is still being worked out, the next message is already heard.
    new WebSocketServer({ server: this._server }).on('connection', (line) => {
      this._line = line;
      line.on('message', (frame: Buffer, hasBytes) => void this._hear(decode(frame, hasBytes) as Message));
    });
  }

  /** Starts the application. */
  async open(): Promise<Page> {
    // Port 0 lets the system choose a free one, which is known only once the server listens.
    await new Promise<void>((ready) => this._server.listen(0, '127.0.0.1', ready));
    const page = await (await this._browser.newContext(this._screen)).newPage();
    await page.goto(`http://localhost:${(this._server.address() as AddressInfo).port}/`);
    return page;
  }

  /**
   * Field initializers run before the body of the constructor, so `_browser`, `_screen` and
   * `_shopPort` may be read only inside these functions, which are called later.
   */
  private readonly _answers: Answers = {
    channels: {
      invoke: async ({ channel, method }) => {
        if (method === 'getDistributionContext')
          return { schema_version: 1, distribution: 'direct', installer_market: null };
        if (method === 'recordNativeOtpWitness') return ++this._witnesses;
        throw { kind: 'no-handler', channel, method };
      },
    },
    http: {
      send: async ({ transfer, ...question }) => {
        const abort = new AbortController();
        // Kept before the shop is asked, so that `cancel` also reaches a request that has no
        // answer yet.
        this._transfers.set(transfer, abort);
        // A plain object, because `encode` copies enumerable fields only and would lose the
        // message of an `Error`. `aborted` tells a cancelled request from a broken connection.
        const answer = await askShop(this._shopPort, question, abort.signal).catch(({ message }) => {
          throw { kind: 'connection', message, aborted: abort.signal.aborted };
        });
        this._bodies.set(transfer, answer.body[Symbol.asyncIterator]());
        const { status, reason, headers } = answer;
        return { status, reason, headerList: headers, address: null, first: null };
      },
      // Gives one piece a call. At the end, and for a transfer without a body, it gives empty
      // bytes with `done`; the empty buffer still travels as bytes, with length 0.
      read: async (transfer) => {
        const piece = await this._bodies.get(transfer)?.next();
        return piece && !piece.done
          ? { bytes: piece.value, done: false }
          : { bytes: Buffer.of(), done: true };
      },
      cancel: async (transfer) => this._transfers.get(transfer)?.abort(),
      setProxy: async () => undefined,
    },
    preferences: { set: async () => undefined, remove: async () => undefined },
    secureStore: {
      // An undefined value would drop out of the JSON, so a missing key is answered with null.
      read: async (key) => this._secrets.get(key) ?? null,
      write: async ({ key, value }) => void this._secrets.set(key, value),
      delete: async (key) => void this._secrets.delete(key),
      readAll: async () => [...this._secrets].sort(([a], [b]) => (a < b ? -1 : 1)),
    },
    webViews: {
      open: async ({ view }) => {
        this.bankPage = await openBankPage(this._browser, this._screen, this._shopPort, {
          // Only a plain true lets the page go on. A failure comes back without a value, is read
          // as undefined and so refuses.
          mayNavigate: async (url) => (await this._ask('mayNavigate', { view, url })) === true,
          finished: (url) => void this._ask('tell', { view, event: { kind: 'finished', url } }),
        });
      },
      // Answers without waiting for `goto`, which can't end before the application has itself
      // answered `mayNavigate`.
      load: async ({ url }) => {
        this.bankPage?.goto(url).catch(() => undefined); // the application may end it at any moment
        return null;
      },
      place: async ({ bounds }) => void (this.bankPlace = bounds),
      close: async () => this.bankPage?.context().close(),
    },
  };

  /**
   * Either settles a question of `_ask` or answers a call of the page. A failed or unknown call is
   * answered too, with `failure` in place of `value`, so the page isn't left waiting for it.
   */
  private async _hear(message: Message): Promise<void> {
    if ('answer' in message) {
      this._waiting.get(message.answer)?.(message.value);
      return;
    }
    const { call, service, name, input } = message;
    const services = this._answers as Readonly<
      Record<string, Readonly<Record<string, Answerer>> | undefined>
    >;
    try {
      const answerer = services[service]?.[name];
      if (!answerer) throw { kind: 'no-handler', channel: service, method: name };
      this._line?.send(encode({ answer: call, value: await answerer(input) }));
    } catch (failure) {
      this._line?.send(encode({ answer: call, failure }));
    }
  }

  /** Asks the application about the page of the bank, or tells of it. */
  private _ask(name: string, input: unknown): Promise<unknown> {
    const call = ++this._calls;
    this._line?.send(encode({ call, service: 'webViews', name, input }));
    // The function given to the promise runs at once, so the number is in `_waiting` before a
    // reply can be heard.
    return new Promise((resolve) => this._waiting.set(call, resolve));
  }
}
