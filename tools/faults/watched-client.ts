import { parseObject, textForm } from '../../app/base/json.ts';
import type { HttpClient, HttpRequest, HttpResponse } from '../../app/platform/platform.ts';
import type { SessionBook } from './session-book.ts';

interface Watch {
  readonly client: HttpClient;
  readonly book: SessionBook;
  readonly now: () => number;
  /** Which session a token opens. */
  readonly sessionOf: (token: string) => string | undefined;
}

/** The network of one run of the application, with an ear for the sessions that travel over it. */
export class WatchedClient implements HttpClient {
  private readonly _watch: Watch;
  private readonly _signOuts = new Set<string>();

  constructor(watch: Watch) {
    this._watch = watch;
  }

  async send(request: HttpRequest): Promise<HttpResponse> {
    const { client, book, now } = this._watch;
    const ended = this._signedOut(request);
    if (ended) this._signOuts.add(ended);
    try {
      const response = await client.send(request);
      const chunks: Uint8Array[] = [];
      for await (const chunk of response.body) chunks.push(chunk);
      const body = Buffer.concat(chunks);
      const { access_token: token, session_id: id } = parseObject(body);
      // An answer for which nobody waits any more is a lost one.
      if (token && !request.signal?.aborted) book.heard(textForm(id), now());
      if (ended) this._signOuts.delete(ended);
      return { ...response, body: one(body) };
    } catch (error) {
      if (ended) book.signOutLost(ended);
      throw error;
    }
  }

  /** The shopper leaves this session: the phone forgets it first, and may die before the shop hears of it. */
  leaves(id: string): void {
    this._signOuts.add(id);
  }

  /** Another account takes this session's place: it stays open at the shop until it expires. */
  replaces(id: string): void {
    this._watch.book.signOutLost(id);
  }

  /** The application has ended: sign-outs on their way may not have arrived. */
  end(): void {
    const { book, now } = this._watch;
    for (const id of this._signOuts) book.signOutLost(id);
    book.ended(now());
  }

  download(): Promise<never> {
    return Promise.reject(new Error('Nobody here downloads'));
  }

  async setProxy(): Promise<void> {}

  /** The session that a request ends, if it ends one. */
  private _signedOut({ url, headers = {}, body }: HttpRequest): string | undefined {
    if (!url.endsWith('/auth/logout')) return undefined;
    const named = textForm(parseObject(String(body)).session_id);
    return named || this._watch.sessionOf(headers.Authorization?.replace('Bearer ', '') ?? '');
  }
}

async function* one(body: Uint8Array): AsyncGenerator<Uint8Array> {
  yield body;
}
