import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

const ownPage = /^\/([^/?#]+\.html)?([?#]|$)/;

/**
 * Who may come in. The port behind it can read files and send any request, so a page must have been
 * served from here, on this machine, and show the token that was written into it.
 */
export class Door {
  /** For the pages. */
  readonly token = randomBytes(32).toString('hex');
  /** For the developer's commands; lies in the data folder, where only its owner can read it. */
  readonly secret = randomBytes(32).toString('hex');
  private _hosts: readonly string[] = [];

  /** Says where the host listens. */
  open(port: number): void {
    this._hosts = [`127.0.0.1:${port}`, `localhost:${port}`];
  }

  /**
   * False for a request by another name, since a foreign page may have let its own name lead here, and for what
   * such a page asks for by the right name: it may open our pages, and take or start nothing else.
   */
  knows({ headers, url = '' }: IncomingMessage): boolean {
    const { host = '', 'sec-fetch-site': from = 'none', 'sec-fetch-mode': mode } = headers;
    const isOurs = from === 'none' || from === 'same-origin';
    return this._hosts.includes(host) && (isOurs || (mode === 'navigate' && ownPage.test(url)));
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
