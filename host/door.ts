import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/** A tunnel may lead here from another port. */
const ownName = /^(127\.0\.0\.1|localhost)(:[0-9]+)?$/;
const ownPage = /^\/([^/?#]+\.html)?([?#]|$)/;

/**
 * Who may come in. The port behind it can read files and send any request, so a page must have been
 * served from here, on this machine, and show the token that was written into it. The page itself is only
 * given to a browser that holds the key: others may use this machine, too.
 */
export class Door {
  /** For the pages. */
  readonly token = randomBytes(32).toString('hex');
  /** For the developer's commands; lies in the data folder, where only its owner can read it. */
  readonly secret = randomBytes(32).toString('hex');
  private readonly _key: string;
  private readonly _cookie: string;

  constructor(key: Buffer) {
    this._key = key.toString('hex');
    // All servers of a machine share their cookies, whatever their port: each key has a name of its own.
    const name = createHash('sha256').update(key).digest('hex').slice(0, 12);
    this._cookie = `zelvora-${name}=${this._key}`;
  }

  /** What an address needs in order to open a page. */
  get keyQuery(): string {
    return `?key=${this._key}`;
  }

  /** For the browser that has come with the key, which then holds it until it is closed. */
  get cookie(): string {
    return `${this._cookie}; Path=/; HttpOnly; SameSite=Strict`;
  }

  /** Whether the address itself holds the key. */
  isOpenedBy({ url = '' }: IncomingMessage): boolean {
    return ownPage.test(url) && same(url.slice(url.indexOf('?')), this.keyQuery);
  }

  /** Whether a browser holds the key. */
  admitsBrowser({ headers }: IncomingMessage): boolean {
    return (headers.cookie ?? '').split(/;\s*/).some((cookie) => same(cookie, this._cookie));
  }

  /**
   * False for a request by another name, since a foreign page may have let its own name lead here, and for what
   * such a page asks for by the right name: it may open our pages, and take or start nothing else.
   */
  knows({ headers, url = '' }: IncomingMessage): boolean {
    const { host = '', 'sec-fetch-site': from = 'none', 'sec-fetch-mode': mode } = headers;
    const isOurs = from === 'none' || from === 'same-origin';
    return ownName.test(host) && (isOurs || (mode === 'navigate' && ownPage.test(url)));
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
    const { authorization = '', origin } = request.headers;
    return this.knows(request) && origin === undefined && same(authorization, `Bearer ${this.secret}`);
  }
}

function same(given: string, wanted: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(wanted)];
  return a.length === b.length && timingSafeEqual(a, b);
}
