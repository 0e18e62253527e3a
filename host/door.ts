import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

/** What everybody on this machine calls it, whatever server is meant. */
const commonName = /^(127\.0\.0\.1|localhost)(:[0-9]+)?$/;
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
  /**
   * The host name of the pages, which nobody can guess. Browsers take every name below "localhost" for this machine,
   * and give the cookies of a name to all of its ports: under a common one, to the pages of whoever else is here.
   */
  readonly name: string;
  private readonly _key: string;
  private readonly _cookie: string;

  constructor(key: Buffer) {
    this._key = key.toString('hex');
    this.name = `${createHash('sha256').update(key).digest('hex').slice(0, 32)}.localhost`;
    this._cookie = `key=${this._key}`;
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
    // A tunnel may lead here from another port.
    const isName = host.replace(/:[0-9]+$/, '') === this.name;
    return isName && (isOurs || (mode === 'navigate' && ownPage.test(url)));
  }

  /** Whether a browser asks for a page by a name that is not the pages' own: it may only be told so. */
  isMissedBy({ headers, url = '' }: IncomingMessage): boolean {
    return commonName.test(headers.host ?? '') && ownPage.test(url);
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
}

function same(given: string, wanted: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(wanted)];
  return a.length === b.length && timingSafeEqual(a, b);
}
