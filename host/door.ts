import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/** What everybody on this machine calls it, whatever server is meant. */
const commonName = /^(127\.0\.0\.1|localhost)(:[0-9]+)?$/;
/** That of the pages, in this run of the host or another. */
const pageName = /^[0-9a-f]{32}\.localhost(:[0-9]+)?$/;
/** With the place of this run or another before it. */
const ownPage = /^\/([0-9a-f]{32}\/)?([^/?#]+\.html)?([?#]|$)/;

/**
 * Access control for the host's server. The port behind it can read files and send any request, so a page must have
 * been served from here, on this machine, and show the token that was written into it. The page itself is only given to
 * a browser that holds the key: others may use this machine, too.
 */
export class Door {
  /** For the pages. */
  readonly token = randomBytes(32).toString('hex');
  /** For the developer's commands; lies in the data folder, where only its owner can read it. */
  readonly secret = randomBytes(32).toString('hex');
  /** By this a page knows its host again after a restart, and nobody else; it is never sent but in the page itself. */
  readonly acquaintance: string;
  /**
   * The host name of the pages, which nobody can guess. Browsers take every name below "localhost" for this machine,
   * and give the cookies of a name to all of its ports: under a common one, to the pages of whoever else is here.
   */
  readonly name: string;
  /**
   * The path under which the pages and their files lie. A page that this one shows learns the name, can lead to a
   * foreign port of it, and there the browser brings the cookie along; but only to this path, which nobody tells.
   */
  readonly place: string;
  /** Name and key end with the host: until the next one comes, somebody else can take its port and hear of both. */
  private readonly _run = randomBytes(16).toString('hex');
  private readonly _key: string;
  private readonly _cookie: string;

  constructor(acquaintance: Buffer) {
    this.acquaintance = acquaintance.toString('hex');
    this._key = this._seal('key', this._run);
    this.name = `${this._seal('name', this._run).slice(0, 32)}.localhost`;
    this.place = `/${this._seal('place', this._run).slice(0, 32)}/`;
    this._cookie = `key=${this._key}`;
  }

  /**
   * Shows a page of an earlier run that this is its host, which listens on this very port, and where it finds its
   * page now. To everybody else the answer says nothing.
   */
  answerReturning({ headers, url = '' }: IncomingMessage, port: number): object | undefined {
    const [question] = /(?<=\?)[0-9a-f]{32}$/.exec(url) ?? [];
    if (!question || !pageName.test(headers.host ?? '')) return undefined;
    return { run: this._run, proof: this._seal('host', `${port}`, question, this._run) };
  }

  /** What an address needs in order to open a page. */
  get keyQuery(): string {
    return `?key=${this._key}`;
  }

  /** For the browser that has come with the key, which then holds it until it is closed. */
  get cookie(): string {
    return `${this._cookie}; Path=${this.place}; HttpOnly; SameSite=Strict`;
  }

  /** Whether the address itself holds the key. */
  isOpenedBy({ url = '' }: IncomingMessage): boolean {
    return this._isInside(url) && ownPage.test(url) && same(url.slice(url.indexOf('?')), this.keyQuery);
  }

  /** Whether a browser holds the key, and asks where it is worth something. */
  admitsBrowser({ headers, url = '' }: IncomingMessage): boolean {
    const cookies = (headers.cookie ?? '').split(/;\s*/);
    return this._isInside(url) && cookies.some((cookie) => same(cookie, this._cookie));
  }

  /**
   * False for a request by another name, since a foreign page may have let its own name lead here, and for what
   * such a page asks for by the right name: it may open our pages, and take or start nothing else.
   */
  knows({ headers, url = '' }: IncomingMessage): boolean {
    const { host = '', 'sec-fetch-site': from = 'none', 'sec-fetch-mode': mode } = headers;
    const isOurs = from === 'none' || from === 'same-origin';
    // A tunnel may lead here from another port.
    const isName = host.replace(/:[0-9]+$/, '') === this.name;
    return isName && (isOurs || (mode === 'navigate' && ownPage.test(url)));
  }

  /** Whether a browser asks for a page by a name that is not the pages' own: it may only be told so. */
  isMissedBy({ headers, url = '' }: IncomingMessage): boolean {
    const { host = '' } = headers;
    const isPageName = pageName.test(host) && !host.startsWith(this.name);
    return (commonName.test(host) || isPageName) && ownPage.test(url);
  }

  /** Whether a page may open its port. */
  admitsPage(request: IncomingMessage): boolean {
    const { host, origin } = request.headers;
    const [name, token = ''] = (request.headers['sec-websocket-protocol'] ?? '').split(/,\s*/);
    return (
      this.knows(request) && origin === `http://${host}` && name === 'zelvora-host' && same(token, this.token)
    );
  }

  /** Whether a page that was served from here asks for a text by itself. */
  admitsReader(request: IncomingMessage): boolean {
    return this.knows(request) && same(request.headers.authorization ?? '', `Bearer ${this.token}`);
  }

  /** Whether a command comes from someone who can read the data folder. */
  admitsCommand(request: IncomingMessage): boolean {
    const { authorization = '', host = '', origin } = request.headers;
    return commonName.test(host) && origin === undefined && same(authorization, `Bearer ${this.secret}`);
  }

  private _isInside(url: string): boolean {
    return same(url.slice(0, this.place.length), this.place);
  }

  private _seal(...parts: readonly string[]): string {
    return createHmac('sha256', this.acquaintance).update(parts.join('\n')).digest('hex');
  }
}

function same(given: string, wanted: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(wanted)];
  return a.length === b.length && timingSafeEqual(a, b);
}
